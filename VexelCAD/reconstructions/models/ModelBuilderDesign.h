#pragma once

#include "VexelCAD/library/dies/GingivaSlot.h"
#include "VexelCAD/library/dies/SupportPin.h"
#include "VexelCAD/library/dies/TStumpDieParams.h"
#include "VexelCAD/library/dies/xMarginLineExtrusion.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"

/// Parameters as projects hold them: an element with their members in it.
template <class Params>
struct Stored : Params {
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* = nullptr) const {
        QDomElement element = document.createElement(name);
        parent.appendChild(element);
        Params::Fields([&](const char* member, auto value) {
            xSerializeLibrary::WriteArray(document, element, member, &(this->*value), 1);
        });
    }
    void Read(const QDomElement& element, xLoadProject* = nullptr) {
        Params::Fields([&](const char* member, auto value) {
            xSerializeLibrary::ReadArray(element.firstChildElement(member), &(this->*value));
        });
    }
    bool operator==(const Stored&) const = default;
};

/// How the analog of an implant sits in the model. Lengths in mm.
struct TAnalogLibraryEntryParams {
    static constexpr auto Element = "AnalogLibraryEntryParams";
    float XYOffset = 0.05f;            ///< the gap around it
    float ProtectionThickness = 1.3f;  ///< of the wall around it in a hollow model
    bool BottomAccess = false;         ///< a channel leads to it from below
    float BottomAccessDiameter = 1;
    int Offset = -1;  ///< a step by name in place of XYOffset, from 0, for libraries with such steps
    bool operator==(const TAnalogLibraryEntryParams&) const = default;

    /// Whichever of both counts.
    float GetGap() const;

    static void Fields(auto&& field) {
        field("XYOffset", &TAnalogLibraryEntryParams::XYOffset);
        field("ProtectionThickness", &TAnalogLibraryEntryParams::ProtectionThickness);
        field("BottomAccess", &TAnalogLibraryEntryParams::BottomAccess);
        field("BottomAccessDiameter", &TAnalogLibraryEntryParams::BottomAccessDiameter);
        field("Offset", &TAnalogLibraryEntryParams::Offset);
    }
};
/// The clips that hold gum in its place. Lengths in mm.
struct TGingivaFixationParams {
    bool ApplyFixation = false;
    int FixationShape = 3;  ///< xStumpFixation::TShape; gum has room for the shortest only, mostly
    float FixationOffset = 0, FixationMinThickness = 0, FixationProtection = 1;
    bool operator==(const TGingivaFixationParams&) const = default;

    static void Fields(auto&& field) {
        field("ApplyFixation", &TGingivaFixationParams::ApplyFixation);
        field("FixationShape", &TGingivaFixationParams::FixationShape);
        field("FixationOffset", &TGingivaFixationParams::FixationOffset);
        field("FixationMinThickness", &TGingivaFixationParams::FixationMinThickness);
        field("FixationProtection", &TGingivaFixationParams::FixationProtection);
    }
};
/// By their teeth.
template <class Params>
struct ParamsOfTeeth : std::map<int, Stored<Params>> {
    /// The usual ones for a tooth without its own.
    Params Of(int tooth) const {
        const auto known = this->find(tooth);
        return known == this->end() ? Params() : Params(known->second);
    }
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const {
        QDomElement list = xSerializeLibrary::AppendParentNode(document, parent, name, static_cast<int>(this->size()));
        for (const auto& [tooth, params] : *this) {
            params.Write(document, list, Params::Element);
            list.lastChildElement().setAttribute("Key", tooth);
        }
    }
    void Read(const QDomElement& list) {
        this->clear();
        for (QDomElement one = list.firstChildElement(); !one.isNull(); one = one.nextSiblingElement())
            if (const int tooth = one.attribute("Key").toInt(); tooth >= 11 && tooth <= 48) (*this)[tooth].Read(one);
    }
};

/// Where a die comes out of the model, as it was made.
struct DieWay {
    int tooth = 0;
    ml::vec3f middle, out;
    bool operator==(const DieWay&) const = default;
};

/// Where a clip holds a die or a piece of gum, as it was placed.
struct ClipPlace {
    int number = 0;  ///< of the die's tooth, or of the piece
    int isGum = 0;
    ml::vec3f bottom, out;  ///< of the part that it holds
    float height = 0;       ///< of that above the model's bottom
    bool operator==(const ClipPlace&) const = default;
};
/// How far the user has moved it from the middle.
struct ClipMove {
    int number = 0;
    int isGum = 0;
    ml::vec3f way;
    bool operator==(const ClipMove&) const = default;
};

/// A printable model of a jaw with parts that come off. One for each jaw.
struct ModelBuilderDesign : ModelDesign {
    /// Of the teeth whose stumps can become dies, with the directions in which those come out.
    PerTooth<xMarginLine> margins;
    std::vector<int> withoutDie;    ///< teeth with a margin line that stay in the model
    Stored<TStumpDieParams> die;    ///< of all dies
    float dieOffset = 0;            ///< the gap around them
    std::vector<DieWay> dieWays;    ///< of those that were made
    bool hasNamedReplicas = false;  ///< their feet have the names
    /// Above the implants; none for those of models that never came to that step.
    ParamsOfTeeth<TMarginLineExtrusionParams> extrusions;
    ParamsOfTeeth<TAnalogLibraryEntryParams> analogs;  ///< of which the user has changed something
    std::vector<int> analogsChosen;                    ///< the teeth whose analogs the user chose among several
    bool gingiva = false;                              ///< the gum around implants comes off
    float gingivaOffset = 0.05f;                       ///< the gap around all gum that comes off
    Stored<TGingivaSlotParams> gumCones;               ///< that hold it
    Stored<TGingivaFixationParams> gumFixation;
    std::vector<ClipPlace> clips;
    std::vector<ClipMove> clipMoves;
    PerTooth<xMarginLine> gingivaSlots;               ///< where more gum comes off, by their numbers from 1
    std::vector<float> gingivaHeights;                ///< of those pieces, in the same order
    PerTooth<std::vector<ml::vec3f>> gingivaBottoms;  ///< how far those are led aside below each seed of their lines
    bool stampOut = false;                            ///< finished crowns are cut out
    float stampOutOffset = 0.1f;
    bool hasOtherJaw = false;      ///< which gets a model too
    std::vector<SupportPin> pins;  ///< the same for both jaws
    /// What couldn't be made, a line each.
    QString problems;

    /// With a margin line and without an implant.
    std::vector<int> Stumps() const;
    bool GetsDie(int tooth) const;
    /// Of a tooth with an implant. Libraries with steps have the first one until the user takes another.
    TAnalogLibraryEntryParams AnalogOf(int tooth) const;

    static void Fields(auto&& field) {
        ModelDesign::Fields(field);
        field("MarginLines", &ModelBuilderDesign::margins);
        field("TeethWithoutDie", &ModelBuilderDesign::withoutDie);
        field("StumpDieParams", &ModelBuilderDesign::die);
        field("StumpDieOffset", &ModelBuilderDesign::dieOffset);
        field("StumpDieWays", &ModelBuilderDesign::dieWays);
        field("StumpDieReplicasNamed", &ModelBuilderDesign::hasNamedReplicas);
        field("MarginLineExtrusions", &ModelBuilderDesign::extrusions);
        field("AnalogParams", &ModelBuilderDesign::analogs);
        field("AnalogsChosen", &ModelBuilderDesign::analogsChosen);
        field("DetachableGingiva", &ModelBuilderDesign::gingiva);
        field("DetachableGingivaOffset", &ModelBuilderDesign::gingivaOffset);
        field("GingivaSlotParams", &ModelBuilderDesign::gumCones);
        field("GingivaFixationParams", &ModelBuilderDesign::gumFixation);
        field("StumpFixations", &ModelBuilderDesign::clips);
        field("StumpFixationMoves", &ModelBuilderDesign::clipMoves);
        field("GingivaSlots", &ModelBuilderDesign::gingivaSlots);
        field("GingivaSlotHeights", &ModelBuilderDesign::gingivaHeights);
        field("GingivaSlotBottoms", &ModelBuilderDesign::gingivaBottoms);
        field("StampOut", &ModelBuilderDesign::stampOut);
        field("StampOutOffset", &ModelBuilderDesign::stampOutOffset);
        field("HasOtherJaw", &ModelBuilderDesign::hasOtherJaw);
        field("SupportPinShapes", &ModelBuilderDesign::pins);
        field("Problems", &ModelBuilderDesign::problems);
    }
};
