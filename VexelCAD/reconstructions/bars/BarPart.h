#pragma once

#include <QString>
#include <map>

#include "VexelCAD/library/bars/Foothold.h"
#include "VexelCAD/library/bars/ScrewSeat.h"
#include "VexelCAD/library/bars/Slot.h"
#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/library/bars/TelescopicBar.h"

class QDomDocument;
class QDomElement;

/// The way through the denture above a locator, by which its cap is fixed there. Lengths in mm.
struct TLocatorChannelParams {
    bool Enabled = true;
    float SlotRadii = 1.5f, SlotHeight = 20;
    bool operator==(const TLocatorChannelParams&) const = default;
};

/// What holds a denture on a bar. Its bodies are among the meshes of the design.
struct BarPart {
    enum class Kind : int { Locator, Screw };
    Kind kind = Kind::Locator;
    QString name;             ///< in its library
    bars::Foothold foothold;  ///< on its first body
    TSlotParams slot;
    TParametricScrewSeatParams seat;  ///< of a screw
    /// Of a locator: the circle around its axis on which the denture ends, and how high that is. 0: none yet.
    float marginRadius = 0, marginHeight = 0;
    TSpacerParams spacer;
    TLocatorChannelParams channel;
    bool operator==(const BarPart&) const = default;
};

/// The members of a spacer under the names that projects know.
void VisitSpacer(auto& spacer, const char* height, auto&& member) {
    member("BottomOffset", spacer.BottomOffset);
    member("BottomExtRadii", spacer.BottomExtRadii);
    member("BottomIntRadii", spacer.BottomIntRadii);
    member("BottomExtRoundness", spacer.BottomExtRoundness);
    member("BottomIntRoundness", spacer.BottomIntRoundness);
    member("BottomExtension", spacer.BottomExtension);
    member(height, spacer.Height);
    member("TopRadii", spacer.TopRadii);
    member("TopRoundness", spacer.TopRoundness);
}

/// By numbers that no tooth has.
struct BarPartList : std::map<int, BarPart> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// One of the telescopic or split bars of a jaw.
struct OneBar : bars::TelescopicPlan {
    float shrink = 0.4f;  ///< how far a split bar stays within its waxup, in mm
    bool operator==(const OneBar&) const = default;
};

/// Without a margin the bar isn't telescopic.
struct TelescopicShape : OneBar {
    std::vector<OneBar> others;  ///< that the jaw has besides

    std::size_t Count() const { return margin.empty() ? 0 : 1 + others.size(); }
    OneBar& At(std::size_t bar) { return bar > 0 ? others.at(bar - 1) : *this; }
    const OneBar& At(std::size_t bar) const { return bar > 0 ? others.at(bar - 1) : *this; }
    /// The one whose margin line is there.
    std::size_t Nearest(const ml::vec3f& place) const;
    /// Other lines, of which the user may have moved, drawn or removed any. Each bar goes with its line.
    void SetMargins(std::vector<std::vector<ml::vec3f>> lines);
    /// Between the ways in which all of them come off.
    ml::vec3f Up() const;

    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
    bool operator==(const TelescopicShape&) const = default;
};
