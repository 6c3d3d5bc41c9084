// Replaces each character of a text by what a folding object gives for it: its case folding, or its
// base letters.
#pragma once

#include <tesselcore/text_cursor.h>

#include "locale/format/folding.h"

namespace tessel::text {

// The object with the id kBaseLettersId or kCaseFoldingId; or null, with LX_STATUS_NOT_FOUND.
const void* folding_object(ub2 id, lxglo& glo);

// Works as lxpCaseFold is documented, and returns the bytes written.
size_t fold_text(locale::FoldingView folding, lxmcur& out, size_t room, lxmcur& in, size_t length,
                 ub4 flags, lxglo& glo);

}  // namespace tessel::text
