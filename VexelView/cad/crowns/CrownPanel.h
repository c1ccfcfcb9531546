#pragma once

#include <QWidget>
#include <map>

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "foundation/dispatch/dispatch.h"

class QGraphicsView;
class QLabel;
class QMenu;
class QToolButton;
class QVBoxLayout;
class TMainForm;
class TTeethView;
class xMeshLabel;

using CrownReconstruction = Reconstruction<CrownDesign>;

/// What the panels of all steps have in common: a chart with the teeth that get a crown, one of which is worked on. Of
/// two jaws one is shown at a time.
class CrownPanel : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

protected:
    /// `pontics`: the step is for them, too.
    CrownPanel(CrownReconstruction& workflow, QWidget* parent, bool pontics = false);
    ~CrownPanel() override;

    int Tooth() const { return m_tooth; }
    /// Whose settings the controls are to show: the user can take those of the tooth before along.
    int SettingsTooth() const { return m_settingsTooth ? m_settingsTooth : m_tooth; }
    /// That the step is about.
    std::vector<int> Teeth(const CrownDesign& design) const;
    int Jaw() const;
    CrownDesign Design() const { return m_workflow.TakeJaw(Jaw()); }
    xMeshLabel* Find(const Role& role) const { return m_workflow.Find({role, m_tooth}); }
    void Choose(int tooth);
    /// The user wants to work on another one. Called after the change.
    virtual void OnToothChosen() {}
    /// Whether this step is done for the tooth.
    virtual bool IsDone(const CrownDesign& design, int tooth) const = 0;
    void ShowTeeth();
    /// The chart adds teeth, takes them out, and makes them crowns or pontics.
    void LetChooseTeeth();
    /// Once there are crowns, a menu does that: a click only chooses the tooth.
    void LetChangeTeeth() { m_changesTeeth = true; }
    /// A click on a free place of the chart adds a tooth there.
    void LetAddTeeth(const std::function<void(int tooth)>& add);
    /// Instead of what becomes of a tooth, its menu on the chart has these entries. It is chosen with it.
    void OfferToothEntries(std::function<void(QMenu&)> add) { m_entries = std::move(add); }
    /// Which crowns run into each other at their margins, such as "35-36"; empty: none.
    QString FindCollisions() const;
    /// Tells which crowns run into each other at their margins, if there are any.
    void WarnOfCollisions();

    /// Lets the user mark several teeth, with Control held.
    void LetMarkTeeth() { m_marksTeeth = true; }
    const std::vector<int>& Marked() const { return m_marked; }

    /// As one step of undo. Tells why it can't be done.
    bool Change(const QString& what, const std::vector<Act<CrownDesign>>& acts);
    QWidget* AddControls(QObject& params);

    CrownReconstruction& m_workflow;
    QVBoxLayout* m_items;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void ShowJaw() const;
    void LookAtTooth() const;
    void Click(int tooth, bool marks);
    void SetTooth(int tooth, std::optional<::Tooth> kind);
    void OpenToothMenu(int jaw, const QPoint& at);

    struct JawChoice {
        TTeethView* chart;
        QGraphicsView* view;
        QToolButton* button;
    };
    std::map<int, JawChoice> m_jaws;
    const bool m_pontics;
    bool m_choosesTeeth = false, m_changesTeeth = false, m_marksTeeth = false;
    std::vector<int> m_marked;
    Qt::KeyboardModifiers m_keys;  ///< at the last press on a chart
    std::function<void(QMenu&)> m_entries;
    QLabel* m_collisions = nullptr;
    std::vector<QWidget*> m_controls;  ///< they read the parameters as long as they live
    int m_tooth = 0, m_settingsTooth = 0;
};
