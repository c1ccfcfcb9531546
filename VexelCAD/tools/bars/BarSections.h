#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

/// How the user comes to another cross-section for a bar. The window's libraries install these.
struct BarSections {
    struct Chosen {
        xParametricCrossSection section;
        bool forAll = false;  ///< control points of the bar, not only the one that it was asked for
    };
    std::function<std::optional<Chosen>(const xParametricCrossSection&now)> edit, fromFile, fromLibrary;
    std::function<void(const xParametricCrossSection&)> save;

    static BarSections& Get();
};
