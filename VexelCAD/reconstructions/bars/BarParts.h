#pragma once

#include "VexelCAD/reconstructions/bars/BarWorkflow.h"

/// Locators and screws that hold a denture on the finished bar: they get pockets and holes in it, and room in the
/// denture.
namespace BarParts {

enum Step : int {
    Locators = 17,
    Slots = 18,
    LocatorMarginLines = 19,
    Spacers = 20,
    ScrewSeats = 27,
    ParametricScrewSeats = 28
};

using BarRoles::Locator;
inline constexpr Role Cap{"CapId", TCADObjectType{91}, "Cap"};
inline constexpr Role CapSupport{"CapSupportId", TCADObjectType{92}, "Cap Support"};
inline constexpr Role Retention{"RetentionId", TCADObjectType{89}, "Retention"};
inline constexpr Role RetentionSupport{"RetentionSupportId", TCADObjectType{90}, "Retention Support"};
inline constexpr Role Screw{"ScrewId", TCADObjectType{18}, "Screw"};
/// From the library.
using BarRoles::LocatorChannel;
using BarRoles::ParametricScrewSeat;
using BarRoles::ScrewSeat;
using BarRoles::Slot;
using BarRoles::Spacer;

/// A new one. Its bodies lie upright over the origin.
struct NewPart {
    BarPart::Kind kind;
    QString name;
    std::map<Role, MeshPtr> bodies;  ///< with the locator or the screw
};
/// `place`: its foot on the bar, and upwards.
Act<BarDesign> Add(const NewPart& part, const ml::frame& place);
/// The last one of that kind, or all.
Act<BarDesign> Remove(BarPart::Kind kind, bool onlyLast);
Act<BarDesign> Remove(int number);

/// Whose bodies the user hasn't deleted; locators come first.
std::vector<int> Standing(const BarDesign& design);
std::vector<int> Standing(const BarDesign& design, BarPart::Kind kind);
/// What the library has to keep the denture clear of that locator's cap; null when that is nothing.
xPolyData* SupportOf(const BarDesign& design, int number);
/// Such as "Locator 2".
QString TitleOf(const BarDesign& design, int number);
/// Where it stands now. Fails when its body was changed by hand.
Result<ml::frame> FindPlace(const BarDesign& design, int number);

/// Of one part, or of all that have one.
Act<BarDesign> ShapeSlots(const TSlotParams& params, std::optional<int> number);
Act<BarDesign> ShapeSeats(const TParametricScrewSeatParams& params, std::optional<int> number);
Act<BarDesign> ShapeSpacers(const TSpacerParams& params, std::optional<int> number);
Act<BarDesign> ShapeChannels(const TLocatorChannelParams& params, std::optional<int> number);
/// The denture ends around that locator at the height and the distance from its axis that the place on it has.
Act<BarDesign> SetMargin(int number, const ml::vec3f& place);
/// The circle; empty when there is none.
std::vector<ml::vec3f> MarginOf(const BarDesign& design, int number);

/// Ways for the screws through what is made over the bar. Fails when it isn't known where one stands.
Status OpenScrews(BarDesign& design, Job& job);

/// What the user may put on a bar before it is merged.
const std::set<Role>& GetPlaced();
/// Adds the steps to the table of the bar. They begin after its free form modelling, and lead on to its milling.
void AddSteps(Workflow<BarDesign>& bar);

}  // namespace BarParts
