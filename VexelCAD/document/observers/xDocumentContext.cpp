/*
 * Holds the one context that all callers share and may change by reference.
 */
#include "VexelCAD/document/observers/xDocumentContext.h"

xDocumentContext& xDocumentContext::Get() {
    static xDocumentContext context;
    return context;
}
