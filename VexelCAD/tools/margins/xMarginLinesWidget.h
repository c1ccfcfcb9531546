#pragma once

#include <QTimer>

#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/margins/MarginLineActors.h"
#include "VexelCAD/tools/margins/xMarginLinesParams.h"

/// Finds the margin lines of prepared teeth on the scan of a jaw. A click on the edge of the preparation adds a seed,
/// and the line finds its way around the tooth; seeds can be dragged, and one pressed with Control goes. A found line
/// can also be pulled into place.
class xMarginLinesWidget : public xMeshEditWidget, private IxMeshLabelEvent {
public:
    static constexpr TTool Kind{47};

    explicit xMarginLinesWidget(xMeshLabel* scan);
    ~xMarginLinesWidget() override;

    /// The teeth that are prepared, with what is known of their lines; in the patient. Who keeps the lines calls this
    /// again when they have changed, also through undo. Without it there is one line of no tooth.
    void SetLines(std::vector<xMarginLine> lines);
    const std::vector<xMarginLine>& GetLines() const { return m_lines; }
    /// The tooth whose line is edited.
    void SetTooth(int tooth);
    const xMarginLine& GetLine() const { return m_lines[m_active]; }

    /// Takes over each edit, which is to become one step of undo with that name. It may show windows. Without it the
    /// history keeps the edits until the tool ends.
    std::function<void(const xMarginLine& line, const QString& step)> Keep;

    /// The lines of other designs, which the import takes over first when they lie on this scan.
    std::function<std::vector<xMarginLine>()> FindOthers;

    /// The crown of that tooth in the design, or null.
    std::function<xMeshLabel*(int tooth)> CrownOf;

    /// Takes the lines that were stored beside the scan for the teeth here, each as a step. Fails, and changes nothing,
    /// when there are none or they lie elsewhere.
    Status Import(const QString& folder);

    /// Whether it shows what the lines enclose, and how crowns come off it: for prepared teeth.
    bool ShowsStumps = false;

    /// The user clicked the line of another tooth, or let the mouse rest on it. It is edited now.
    std::function<void(int tooth)> ToothChosen;

    QString GetLabel() const override { return QObject::tr("Margin Line"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

protected:
    void OnStarted() override;

private:
    class Undo;
    enum class Drag { None, Seed, Removes, Line, Cut, Section };
    /// What the mouse is over; -1: nothing of that kind.
    struct Under {
        bool surface = false;
        ml::vec3f place;                        ///< on the surface
        int seed = -1, point = -1, other = -1;  ///< a seed, a point of the line, the line of another tooth
        bool section = false;                   ///< the point of the line at which the section is
    };

    Under Find(int x, int y, const xViewWidget* view) const;
    /// Reads the scan. False when that was cancelled or failed.
    bool Prepare();
    /// The scan was moved or edited under the open tool.
    void FollowScan();
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) override;
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) override;
    bool IsOfOtherTooth(const ml::vec3f& place) const;
    bool BeginNextLine();
    /// On the edge that a press there means.
    ml::vec3f Seed(const ml::vec3f& place, const xViewWidget* view) const;
    void Choose(std::size_t line);
    /// By the hand.
    void ChooseOther(int line);
    void SetKind(bool ridge, bool manual);
    void SetPulling(bool on);
    /// Whichever line is chosen can be pulled at once.
    void PullAll();
    /// A line that the dentist drew is only changed when the user insists.
    bool MayEdit();
    void SetSection(bool on);
    /// Cuts the scan at that point of the line.
    void MoveSection(std::size_t point);
    void MoveSection(const ml::vec3f& near);
    /// The mouse drags the line's point in the picture of the section, or the wheel goes along the line.
    void TouchSection(const params::ImageTouch& touch);
    /// Moves the line's point to the place of the cut that is nearest to that one.
    void PullInSection(const std::array<float, 2>& to);
    void ShowStumps();
    /// Warns when the line runs around the stump of another tooth.
    void CheckTooth();
    bool IsElsewhereInRow() const;
    void Delete();
    void ChooseImport();
    /// False when no other design knows a line that is missing here.
    bool ImportFromOthers();
    /// Each as a step.
    void TakeOver(const std::vector<xMarginLine>& lines, const QString& step);
    std::vector<xMeshLabel*> FindCrowns() const;
    /// Takes the curves in which crowns that stand on the scan cut through it, for all teeth without a line.
    void DetectFromIntersection();
    /// Finds the line through the seeds anew, or tells why there is none.
    void Trace();
    void Finished(const xMarginLine& before, const QString& step);
    void Refresh();
    /// After a change to a line that wasn't just looked for.
    void ShowOther();

    std::vector<xMarginLine> m_lines{{}};
    std::size_t m_active = 0;
    bool m_isNext = false;  ///< the held line was begun by a click beside the one before
    bool m_pulling = false, m_pullsAll = false;
    std::size_t m_section = 0;  ///< the point of the line at which the section is
    MarginSection m_cut;
    std::array<float, 2> m_inCut{};                 ///< where the line's point was dragged in there
    const xPolyDataPtr m_surface = MakePolyData();  ///< the scan where it lies in the patient
    std::optional<xMarginLineDetection> m_detection;
    Drag m_drag = Drag::None;
    int m_held = -1, m_hoveredLine = -1;
    QTimer m_rest;  ///< until the mouse has rested on the line of another tooth
    xMarginLine m_before;
    struct Stump {
        std::vector<ml::vec3f> line;  ///< that was cut along
        xPolyDataPtr surface;         ///< null when it encloses nothing
        ml::vec3f direction;          ///< out of the tooth, roughly
        ml::vec3f best;               ///< along which a crown comes off; zero when there is none
    };
    std::map<int, Stump> m_stumps;  ///< by tooth
    xMarginLinesParams m_params;
    MarginLineActors m_actors;
};

/// Lets the input mode make the tool.
void RegisterMarginTools();
