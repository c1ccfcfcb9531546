/*
 * Holds the single set of order hooks, made on first use.
 */
#include "foundation/cloud/ProductionOrders.h"

ProductionOrders& ProductionOrders::installed() {
    static ProductionOrders orders;
    return orders;
}
