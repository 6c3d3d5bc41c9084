/* Routes of conversion through a family of multibyte character sets. Two parties that do not load
 * the same sets can agree on a set that both reach:
 *
 *   lxgpth(lxgrls(832), 832, 833, &incoming, &outgoing, glo);
 *
 * The search runs on a graph in which a positive id is a set on the near side and a negative id the
 * same set on the far side; a row from an id to its negative is the switch between the sides. */
#ifndef TESSELCORE_CONVERT_ROUTES_H
#define TESSELCORE_CONVERT_ROUTES_H

#include <tesselcore/locale_area.h>
#include <tesselcore/types.h>

enum {
  LXG_ROUTE_NODES = 64, /* the most nodes of a graph */
  LXG_ROUTE_STEPS = 5,  /* the most conversions of a route */
  LXG_NO_EDGE = 127     /* the cost of a conversion that does not exist */
};

/* A direct conversion. A table of them ends with a row whose source is 0. */
typedef struct lxgrow {
  sb2 source;
  sb2 target;
  sb2 reserved1;
  sb1 cost;
  ub1 reserved2[9];
} lxgrow;
TESSEL_STATIC_ASSERT(sizeof(lxgrow) == 16 && offsetof(lxgrow, cost) == 6);

typedef struct lxggraph {
  ub4 count;
  sb2 nodes[LXG_ROUTE_NODES]; /* zero past the count */
  const lxgrow* tables[3];    /* bridge rows, family rows, switch rows; any may be NULL */
} lxggraph;

/* A route of lxgmbs(): the rows, ended by NULL, with room for one more than a search finds. */
typedef struct lxgroute {
  const lxgrow* rows[LXG_ROUTE_STEPS + 2];
} lxgroute;

TESSEL_BEGIN_DECLS

/* The table of the family that `id` belongs to; an empty table for any other id. Never NULL. */
const lxgrow* lxgrls(ub2 id);

/* Finds the cheapest routes between two sets and stores the set at which each changes sides:
 * `*first_result` for the search that starts at the second set, `*second_result` for the one that
 * starts at the first. When both sets load, both are `second_id`. `family` is not changed. Status 7
 * when an id is 799 or not in the graph, or the family has more than 31 sets; 8 when there is no
 * route of at most five conversions; 23 when a set could not be loaded. */
void lxgpth(const lxgrow* family, sb2 first_id, sb2 second_id, sb2* first_result,
            sb2* second_result, lxglo* glo);

/* The cheapest route from `goal` to `start`, as rows in that order ended by NULL (LXG_ROUTE_STEPS
 * + 1 entries). Returns the id at which it switches, or 0. Statuses 7 and 8 as above. */
sb2 lxgsrg(const lxggraph* graph, sb2 start, sb2 goal, const lxgrow** route, lxglo* glo);

/* lxgsrg() for a route of which one end is a single-byte set (an id below 800) outside the graph,
 * reached through a single-byte set within. The step between the two is written to the first
 * three fields of `step`, which takes its place in `route`. */
sb2 lxgmbs(const lxggraph* graph, sb2 start, sb2 goal, lxgroute* route, lxgrow* step, lxglo* glo);

/* The first row from the node with index `from` to the one with index `to`, or NULL. */
const lxgrow* lxgfar(const lxggraph* graph, ub4 from, ub4 to);

/* Clears `nodes` from `count` on, adds the ids of `table` that it lacks and returns the new count.
 */
ub4 lxgful(sb2 nodes[LXG_ROUTE_NODES], ub4 count, const lxgrow* table);

/* The index of `value` in a list that ends with 0, or 0xFFFFFFFF. */
ub4 lxgu2l(ub2 value, const ub2* list);

TESSEL_END_DECLS

#endif
