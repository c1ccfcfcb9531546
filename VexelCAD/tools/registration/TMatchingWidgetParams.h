#pragma once

#include <array>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/tools/params/TWidgetParam.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xMeshLabel;

/// The panel that brings one object of the document onto another one: both are chosen from lists and shown, and below
/// stand the tools that match and merge them. Its tools end with it.
class TMatchingWidgetParams : public TWidgetParamsBase, public qv::enable_dispatch_t {
    Q_OBJECT
    PARAM_COMBOBOX(FromCombobox, tr("From:"), {}, {}, 0, 0)
    PARAM_COMBOBOX(ToCombobox, tr("To:"), {}, {}, 0, 1)
    PARAM_IMAGE(Images, 2)  // side by side: the tools need the room
    PARAM_SWITCH(CopingSwitch, tr("Coping"), false, 3)
    PARAM_COLLAPSIBLE(Matching, tr("Matching Options"), TParamsGroup(1), 4)
    PARAM_ACTIVE_TOOL(MatchingTool, 5)
    PARAM_COLLAPSIBLE(Merge, tr("Merge STL files"), TParamsGroup(2), 6)
    PARAM_ACTIVE_TOOL(MergeTool, 7)

public:
    TMatchingWidgetParams();
    ~TMatchingWidgetParams() override;

    /// Lists the surfaces that belong to no workflow, and the pictures that can be brought onto them. False when there
    /// aren't two objects to match.
    bool FillLists();
    /// Lists these only: each first one is brought onto the second one beside it, and onto no other.
    void FillPairs(const std::vector<std::array<const xMeshLabel*, 2>>& pairs);
    /// The first ones fit into the second ones, unless the user says otherwise.
    void OfferCoping();
    void OnShow() override;

private:
    /// One was chosen: the other list never stays on the same object.
    void Update(bool from);
    void Toggle(TTool tool);
    void Start(TTool tool);
    /// Pictures are matched by a tool of their own.
    TTool ToolForChosen(TTool tool) const;
    void FollowKind();

    bool m_arePairs = false;
};
