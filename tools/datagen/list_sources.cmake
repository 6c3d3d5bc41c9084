# Writes OUTPUT, the checksums of the system's files that the data is made from, with those of
# LIBRARIES. It is touched only when it changes. Dates would not do: a package's files keep those of
# its release, which are often older than the last build.
cmake_minimum_required(VERSION 3.25)

set(unicode /usr/share/unicode)
set(cldr ${unicode}/cldr/common)
file(GLOB files
  /usr/share/i18n/charmaps/*
  ${cldr}/collation/* ${cldr}/dtd/ldml.dtd ${cldr}/main/root.xml ${cldr}/main/??.xml
  ${cldr}/main/??_????.xml ${cldr}/uca/FractionalUCA_SHORT.txt ${cldr}/uca/allkeys_CLDR.txt
  ${unicode}/allkeys.txt
  /usr/share/zoneinfo/tzdata.zi /usr/share/zoneinfo/*.tab)

set(checksums "")
foreach(file IN LISTS files LIBRARIES)
  file(MD5 "${file}" checksum)
  string(APPEND checksums "${checksum} ${file}\n")
endforeach()
file(CONFIGURE OUTPUT "${OUTPUT}" CONTENT "${checksums}" @ONLY)
