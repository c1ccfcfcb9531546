/*
 * Defines the steps that workflows share, as pairs of title and panel, and finds such a step in
 * the table of one workflow. The constants carry no number, since the tables number their steps
 * themselves. Some pairs are the same under several names, so it is the pair and not the constant
 * that identifies a step.
 */
#include "VexelCAD/reconstructions/steps/Steps.h"

// QT_TR_NOOP marks the title for translation but leaves the source text in the constant, so that
// comparing titles doesn't depend on the user's language.
const SharedStep Steps::TeethAssignment{QT_TR_NOOP("Teeth Assignment"), "TeethAssignment"};
const SharedStep Steps::MarginLines{QT_TR_NOOP("Margin Lines"), "CrownMargins"};
const SharedStep Steps::ScanBodies{QT_TR_NOOP("Register Scan Abutment"), "ScanBodies"};
const SharedStep Steps::DigitalWaxup{QT_TR_NOOP("Digital Waxup"), ""};
const SharedStep Steps::WaxupEdit{QT_TR_NOOP("Waxup Edit"), "WaxupEdit"};
const SharedStep Steps::Spacers{QT_TR_NOOP("Spacers"), "WaxupSpacers"};
const SharedStep Steps::InsideParts{QT_TR_NOOP("Inside Parts"), "CrownBottoms"};
const SharedStep Steps::BottomMargins{QT_TR_NOOP("Bottom Margin"), "SupportMargins"};
const SharedStep Steps::GumProfiles{QT_TR_NOOP("Edit Emergence Profile"), "GumProfiles"};
const SharedStep Steps::TeethPlacement{QT_TR_NOOP("Teeth Placement"), "CrownPlacement"};
const SharedStep Steps::Modelation{QT_TR_NOOP("Modelation"), "CrownModelation"};
const SharedStep Steps::ScrewAccesses{QT_TR_NOOP("Screw Access"), "WaxupScrews"};

// This pair comes back in ConnectedBridge, ShrunkCrowns, ShrunkBridge and MillingEnd. In a table
// with several of them Find gives the same number for all five.
const SharedStep Steps::Anatomical{QT_TR_NOOP("Free Form Modeling"), "CrownFinish"};
const SharedStep Steps::Connectors{QT_TR_NOOP("Connectors"), "CrownConnectors"};
const SharedStep Steps::ConnectedBridge{QT_TR_NOOP("Free Form Modeling"), "CrownFinish"};
const SharedStep Steps::Shrink{QT_TR_NOOP("Shrink"), "CrownShrink"};
const SharedStep Steps::ShrunkCrowns{QT_TR_NOOP("Free Form Modeling"), "CrownFinish"};
const SharedStep Steps::ShrinkConnectors{QT_TR_NOOP("Shrinking Connectors"), "CrownConnectors"};
const SharedStep Steps::ShrunkBridge{QT_TR_NOOP("Free Form Modeling"), "CrownFinish"};
const SharedStep Steps::MillingDirection{QT_TR_NOOP("Milling Direction"), "CrownMillingDirection"};
const SharedStep Steps::MillingSubtraction{QT_TR_NOOP("Milling Subtraction"), "CrownMilling"};
const SharedStep Steps::MillingEnd{QT_TR_NOOP("Free Form Modeling"), "CrownFinish"};
const SharedStep Steps::Overpress{QT_TR_NOOP("Overpress"), ""};

// The same pair as Abutments, just as FinishedPillars equals FinishedAbutments.
const SharedStep Steps::Pillars{QT_TR_NOOP("Abutments"), "WaxupAbutments"};
const SharedStep Steps::FinishedPillars{QT_TR_NOOP("Free Form Modeling"), "WaxupAbutmentFinish"};
const SharedStep Steps::SplitCrowns{QT_TR_NOOP("Emergence Margin"), "EmergenceMargins"};
const SharedStep Steps::Abutments{QT_TR_NOOP("Abutments"), "WaxupAbutments"};
const SharedStep Steps::AbutmentNotches{QT_TR_NOOP("Abutment Notch"), "WaxupNotches"};
const SharedStep Steps::FinishedAbutments{QT_TR_NOOP("Free Form Modeling"), "WaxupAbutmentFinish"};
const SharedStep Steps::CrownsOnAbutments{QT_TR_NOOP("Crowns"), ""};
const SharedStep Steps::Thimbles{QT_TR_NOOP("Abutments"), "WaxupThimbles"};
const SharedStep Steps::ThimbleBridge{QT_TR_NOOP("Thimble Modelation"), "CrownFinish"};
const SharedStep Steps::CrownsOnThimbles{QT_TR_NOOP("Crown & Bridge"), ""};
const SharedStep Steps::ReinforcingBar{QT_TR_NOOP("Reinforcing Bar"), ""};
const SharedStep Steps::ModelSetup{QT_TR_NOOP("Model Setup"), ""};

// Title and panel must both match: Connectors and ShrinkConnectors share a panel and differ in
// title, Pillars and Thimbles share a title and differ in panel. The first match in the table's
// order wins.
std::optional<int> Steps::Find(const WorkflowTable& table, const SharedStep& step) {
    for (const auto& [number, own] : table.steps)
        if (own.title == QString(step.title) && own.panel == QString(step.panel)) return number;
    return {};
}
