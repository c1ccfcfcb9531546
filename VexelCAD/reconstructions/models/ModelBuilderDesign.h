#pragma once

#include "VexelCAD/library/dies/SupportPin.h"
#include "VexelCAD/library/dies/TStumpDieParams.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"

/// As projects hold them.
struct StumpDieSettings : TStumpDieParams {
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
    bool operator==(const StumpDieSettings&) const = default;
};

/// A printable model of a jaw with parts that come off. One for each jaw.
struct ModelBuilderDesign : ModelDesign {
    /// Of the teeth whose stumps can become dies, with the directions in which those come out.
    PerTooth<xMarginLine> margins;
    std::vector<int> withoutDie;         ///< teeth with a margin line that stay in the model
    StumpDieSettings die;                ///< of all dies
    float dieOffset = 0;                 ///< the gap around them
    float analogOffset = 0.05f;          ///< the gap around analogs
    bool gingiva = false;                ///< the gum around implants comes off
    float gingivaOffset = 0;             ///< the gap around it
    PerTooth<xMarginLine> gingivaSlots;  ///< where more gum comes off, by their numbers from 1
    bool stampOut = false;               ///< finished crowns are cut out
    float stampOutOffset = 0.1f;
    bool hasOtherJaw = false;      ///< which gets a model too
    std::vector<SupportPin> pins;  ///< the same for both jaws
    /// What couldn't be made, a line each.
    QString problems;

    /// With a margin line and without an implant.
    std::vector<int> Stumps() const;
    bool GetsDie(int tooth) const;

    static void Fields(auto&& field) {
        ModelDesign::Fields(field);
        field("MarginLines", &ModelBuilderDesign::margins);
        field("TeethWithoutDie", &ModelBuilderDesign::withoutDie);
        field("StumpDieParams", &ModelBuilderDesign::die);
        field("StumpDieOffset", &ModelBuilderDesign::dieOffset);
        field("AnalogOffset", &ModelBuilderDesign::analogOffset);
        field("DetachableGingiva", &ModelBuilderDesign::gingiva);
        field("DetachableGingivaOffset", &ModelBuilderDesign::gingivaOffset);
        field("GingivaSlots", &ModelBuilderDesign::gingivaSlots);
        field("StampOut", &ModelBuilderDesign::stampOut);
        field("StampOutOffset", &ModelBuilderDesign::stampOutOffset);
        field("HasOtherJaw", &ModelBuilderDesign::hasOtherJaw);
        field("SupportPins", &ModelBuilderDesign::pins);
        field("Problems", &ModelBuilderDesign::problems);
    }
};
