/*
 * Holds the one set of hooks, made at first use.
 */
#include "foundation/cloud/OnlineLibraries.h"

OnlineLibraries& OnlineLibraries::installed() {
    static OnlineLibraries libraries;
    return libraries;
}
