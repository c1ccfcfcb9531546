#pragma once

#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/workflows/ExportParts.h"

/// The abutments under crowns get their shape.
class WaxupAbutmentsPanel : public CrownPanel {
public:
    WaxupAbutmentsPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~WaxupAbutmentsPanel() override;

private:
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(WaxupAbutments::Abutment, tooth);
    }
    void OnToothChosen() override { Follow(); }
    abutments::Plan Plan() const;
    void Apply(std::optional<int> tooth);
    void Reshape(const QString& what, const abutments::Plan& plan);
    void Follow();
    void ShowHandles(const abutments::Plan& plan);
    void ShowLimits(bool tell);

    const xAbutmentMaterials m_materials;
    bool m_alongOnly = true;  ///< one that follows its crown is pulled up and down, otherwise in and out
    xCrownBridgeAbutmentsParams m_params;
    FlatTopsList m_flatTops;
};

/// Notches hold their crowns in place. The last one of the chosen abutment has handles, and its sizes are shown.
class WaxupNotchesPanel : public CrownPanel {
public:
    WaxupNotchesPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(AbutmentNotches::Notch, tooth);
    }
    void OnToothChosen() override { Follow(); }
    std::vector<TAbutmentNotchParams> Notches() const;
    void Reshape();
    void Follow();

    xAbutmentNotchParams m_params;
};

/// What the crowns of a workflow stand on that stands in for a step of another one: their files go with those of the
/// crowns. `outside`: teeth whose abutment is larger than its maker allows, which are left out.
std::vector<ExportPart> FindAbutmentsUnder(const CrownReconstruction& crowns,
                                           std::optional<ConstructionFormat> metadata, QStringList& outside);

/// The finished abutments, and their files.
class WaxupAbutmentFinishPanel : public ShapePanel {
public:
    WaxupAbutmentFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);

private:
    /// Brushes change only the outside.
    void ProtectFit() const;
    std::vector<FinishedBody> TakeBodies() const;
    /// `metadata`: with a file beside each that tells a milling partner what it is.
    void Export(TMainForm& form, std::optional<ConstructionFormat> metadata) const;
};
