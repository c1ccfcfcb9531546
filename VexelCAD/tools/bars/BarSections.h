#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

enum class TCADObjectType : int;

/// How the user comes to another cross-section for a bar. The window's libraries install these.
struct BarSections {
    struct Chosen {
        xParametricCrossSection section;
        bool forAll = false;  ///< control points of the bar, not only the one that it was asked for
    };
    /// What the bar stands between, where one of its cross-sections is: lines in the frame of that.
    struct Beside {
        TCADObjectType type;  ///< it has a colour
        std::vector<std::array<ml::plane::point, 2>> lines;
    };
    using FindBeside = std::function<std::vector<Beside>(std::size_t section)>;
    /// Begins with that one, from which the user can step to the others. False: all stay as they are. `beside` may be
    /// null.
    std::function<bool(std::vector<xParametricCrossSection>& sections, std::size_t first, const FindBeside& beside)>
        edit;
    std::function<std::optional<Chosen>(const xParametricCrossSection&now)> fromFile, fromLibrary;
    std::function<void(const xParametricCrossSection&)> save;

    static BarSections& Get();
};
