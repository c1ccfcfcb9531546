/*
 * Holds the program's one BarSections, made on first use.
 */
#include "VexelCAD/tools/bars/BarSections.h"

BarSections& BarSections::Get() {
    static BarSections all;
    return all;
}
