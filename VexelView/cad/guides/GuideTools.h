#pragma once

#include <QTimer>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelView/cad/guides/GuideParams.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "foundation/dispatch/dispatch.h"

/// The tools for a guide whose body is made: windows, cuts, texts, and slots that show the turn of the sleeves. Texts
/// and slots stay changeable until the guide is finished. Each use is a step that can be undone, and leaves the sleeves
/// held and their bores free.
class GuideTools : public qv::enable_dispatch_t {
public:
    using Change = std::function<bool(const QString& step, const Act<GuideDesign>& act)>;
    /// All have to outlive this.
    GuideTools(Reconstruction<GuideDesign>& workflow, const std::vector<PlannedSleeve>& sleeves, Change change);
    /// Ends those that call back.
    ~GuideTools();

    TFreeFormToolsWidgetParams& Params() { return m_params; }
    /// Shows what there is now.
    void Follow();
    /// Gives a guide that was made anew what the one before had.
    void Restore(const GuideDesign& before);

private:
    GuideDesign Design() const { return m_workflow.Take().front(); }
    void Start(TTool tool, const QStringList& options = {});
    void Sculpt();
    void PlaceText();
    void Put(const QString& step, int number, const PlacedText& text, MeshPtr letters = nullptr);
    void SelectText(int number);
    void RetypeText();
    std::map<int, SleeveIndex> FindIndexes() const;
    std::set<int> GetIndexed(const GuideDesign& design) const;
    /// The selected sleeve, or all.
    std::set<int> GetSelected() const;
    void SetSleeveIndexes(const QString& step, const std::set<int>& wanted);

    Reconstruction<GuideDesign>& m_workflow;
    const std::vector<PlannedSleeve>& m_sleeves;
    Change m_change;
    TFreeFormToolsWidgetParams m_params;
    QTimer m_typed;  ///< ends when the user pauses
    int m_text = 0;  ///< the one that is edited; 0: the next one
};
