#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

/// How the user comes to another cross-section for a bar. The window's libraries install these.
struct BarSections {
    struct Chosen {
        xParametricCrossSection section;
        bool forAll = false;  ///< control points of the bar, not only the one that it was asked for
    };
    /// Begins with that one, from which the user can step to the others. False: all stay as they are.
    std::function<bool(std::vector<xParametricCrossSection>& sections, std::size_t first)> edit;
    std::function<std::optional<Chosen>(const xParametricCrossSection&now)> fromFile, fromLibrary;
    std::function<void(const xParametricCrossSection&)> save;

    static BarSections& Get();
};
