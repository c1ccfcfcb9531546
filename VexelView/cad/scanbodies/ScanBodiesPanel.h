#pragma once

#include <QStringList>
#include <QWidget>
#include <map>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/scanbodies/ImplantParts.h"
#include "VexelView/cad/scanbodies/TessalySuggestions.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class CataloguePreview;
class QGraphicsView;
class QLabel;
class QMenu;
class QToolButton;
class QVBoxLayout;
class TTeethView;
class TessalyMarkers;
class xVisualObject;
class xMarkerRegistrationWidget;
struct ImplantPlace;
enum class MarkerFit;

/// An empty design when there is none for the jaw.
std::shared_ptr<const Design> TakeJaw(const xReconstruction& workflow, int jaw);

class TScanAbutmentMarginParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Implant, "", 0)
    PARAM_BUTTON(SelectMarker, tr("Select Marker From Library"), 1)
    PARAM_BUTTON(AnyMarker, tr("Any Implant"), 2)
    PARAM_BUTTON(TessalyDecoding, tr("Tessaly%1 Decoding").arg(QChar(0xae)), 3)
    PARAM_BUTTON(ReplaceTessaly, tr("Replace Tessaly%1 With A Compatible").arg(QChar(0xae)), 4)
    PARAM_BUTTON(ExportConversion, tr("Export Conversion"), 5)
    PARAM_BUTTON(ExportScrewDetection, tr("Export Tessaly%1 Screw Detection").arg(QChar(0xae)), 15)
    PARAM_BUTTON(ReplaceMarker, tr("Replace"), 6)
    PARAM_BUTTON(ReplaceAllMarkers, tr("Replace All"), 6)
    PARAM_BUTTON(DeleteMarker, tr("Delete Marker"), 7)
    PARAM_BUTTON(ImportMarkers, tr("Import Markers"), 7)
    PARAM_NUMBER(float, SearchHeight, tr("Search Height"), "%", 100, 1, 100, 1, 8)
    PARAM_SWITCH(MoveToNextTooth, tr("Automated Tooth Number Increasing"), false, 9)
    PARAM_SWITCH(Distances, tr("Distances"), false, 10)
    PARAM_LABEL(ManualFit, tr("Manual Fit Options"), 11)
    PARAM_LABEL(FitHint, "", 12)
    PARAM_BUTTON(BestFit, tr("Best Fit"), 13)
    PARAM_BUTTON(FitByBrush, tr("Fit By Brush"), 13)
    PARAM_BUTTON(FitByPoints, tr("Fit By Points"), 14)
    PARAM_BUTTON(FitByWidget, tr("Fit By Widget"), 14)

public:
    TScanAbutmentMarginParams() { ManualFit.Title = true; }
};

/// In what steps an implant can be turned in its place.
class xImplantLibraryEntryRotationParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Title, tr("Implant Rotation"), 0)
    PARAM_COMBOBOX(PolygonShape, tr("Polygon Shape"), {}, {}, 0, 1)
    PARAM_LABEL(RotationStep, tr("Rotation Step"), 2)
    PARAM_NUMBER(float, CustomRotationStep, tr("Rotation Step"), QString(QChar(0xb0)), 30, 0, 180, 1, 3)
    PARAM_SWITCH(ReverseDirection, tr("Reverse Direction"), false, 4)
    PARAM_BUTTON(Rotate, tr("Rotate"), 5)

public:
    xImplantLibraryEntryRotationParams();
    /// Shows what the implant leaves to be chosen.
    void Update(const xImplantLibraryEntry& implant);
    /// With its direction; none while nobody knows how the connection may be turned.
    double GetStep() const;
    /// The user told the connection's shape: the implant has to keep it.
    std::function<void(xImplantLibraryEntry::TPolygonShape)> OnPolygonShape;

private:
    void ShowStep();
    bool m_isFree = false;         ///< any angle will do
    std::optional<float> m_given;  ///< by the implant's library
};

/// The step "ScanBodies" of any workflow: tells where the implants are.
class ScanBodiesPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
    Q_OBJECT
public:
    ScanBodiesPanel(xReconstruction& workflow, QWidget* parent);
    ~ScanBodiesPanel() override;

    /// What can be done with an implant that is clicked in the view.
    void AddEntries(QMenu& menu, const xVisualObject& object);
    void Choose(int tooth);
    /// By one that screws into the same connection.
    void ReplaceMarker(bool all);
    /// Most designs need parts that decoded implants don't have.
    bool MayGoOn() override;

private:
    int Jaw() const;
    std::shared_ptr<const Design> TakeJaw(int jaw) const { return ::TakeJaw(m_workflow, jaw); }
    std::vector<int> Teeth(const Design& design) const;
    void AddCharts();
    void AddControls(QObject& params);
    void Bind(params::Button& button, std::function<void()> action);
    void ChooseNext();
    void ShowJaw() const;
    void Follow();

    /// The selected implant's scan body, as much of it as is looked for.
    void ShowPreview();
    void OpenToothMenu(int tooth);

    /// With its meshes.
    Result<ScanBodies::ImplantPtr> Load(const xImplantLibraryEntry& implant);
    /// The one that is selected, with its meshes; null after it was told why there is none.
    ScanBodies::ImplantPtr Selected();
    void Select(std::shared_ptr<const xImplantLibraryEntry> implant);
    /// For the library's window.
    ImplantPlace PlaceOf(const Design& design, int tooth, std::shared_ptr<const xImplantLibraryEntry> first,
                         const std::optional<teeth::ToothPose>& pose) const;
    /// For all teeth of the jaw whose scan bodies were marked. They are fitted at once.
    void SelectMarker();
    /// Tells by the scan body that stands there which library to choose from. False when the user didn't.
    bool FindLibrary(const ml::vec3d& point);

    xMarkerRegistrationWidget* Tool() const;
    void StartTool();
    /// How far the active tooth's scan body lies from the scan.
    void ShowDistances() const;
    /// Warns where the scan doesn't tell exactly how a new implant is turned.
    bool Change(const QString& what, const Act<Design>& act);
    /// One line for each tooth where that is so.
    QStringList FindUncertainTurns() const;
    void Refuse(const Failure& failure) const;
    void Fit();
    /// Takes over implants that other designs or files beside the scan tell of, where the scan shows their scan bodies.
    void ImportMarkers();
    /// Coded healing abutments tell of the implants. Clicks only mark them, as it takes a while to read one.
    bool IsCoded() const {
        return m_implant ? m_implant->IsCoded() || m_implant->Mesh(ImplantPart::CodedMarker) : *isCoded;
    }
    /// Reads all that were marked, and lets the user see how they lie on the scan.
    void DecodeMarkers();
    /// The active tooth, and others whose implants aren't known yet.
    std::map<int, ml::vec3d> MarkedTeeth(const Design& design) const;
    bool ReadMarkers(const std::map<int, ml::vec3d>& marked, xPolyData& scan);
    void BindSuggestions();
    void ShowSuggestions(const xMarkerRegistration* found);
    void ReplaceTessaly();
    void ExportConversion();
    /// What the scan shows of each healing abutment, in the frame of its implant.
    void ExportScrewDetection();
    /// Begins with what the hand does for a fit, or gives it up.
    void StartFit(MarkerFit how);
    /// By what was painted or marked, once the user agrees.
    void FitByMarks(const ScanBodies::ImplantPtr& implant);

    xReconstruction& m_workflow;
    QVBoxLayout* m_items;
    QLabel* m_uncertain;
    CataloguePreview* m_preview;
    struct JawChoice {
        int first;
        TTeethView* chart;
        QGraphicsView* view;
        QToolButton* button;
    };
    std::map<int, JawChoice> m_jaws;
    std::vector<QWidget*> m_controls;  ///< they read the parameters as long as they live
    TScanAbutmentMarginParams m_params;
    xImplantLibraryEntryRotationParams m_rotation;
    QWidget* m_rotationControls = nullptr;
    xMarkerTessalyRegistrationParams m_suggestions;
    QWidget* m_suggestionControls = nullptr;
    std::shared_ptr<const TessalyMarkers> m_markers;  ///< null until they are needed
    static OfStudy<bool> isCoded;
    std::shared_ptr<const xImplantLibraryEntry> m_implant;  ///< null: whichever stands there
    std::map<QString, ScanBodies::ImplantPtr> m_loaded;
    QStringList m_unread;               ///< libraries of which the user was told
    std::map<int, ml::vec3d> m_points;  ///< that were clicked, also where nothing was found
    int m_tooth = 0;
    ImplantParts m_parts;
};

void RegisterScanBodyPanels();
