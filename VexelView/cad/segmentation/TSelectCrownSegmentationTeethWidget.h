#pragma once

#include <QWidget>
#include <functional>
#include <map>
#include <vector>

class QGraphicsView;
class QToolButton;
class QVBoxLayout;
class TTeethView;

/// The chart on which crowns of a scan are named, chosen, taken away and shifted. Of two jaws one is shown at a time.
/// Teeth are given by their numbers from 11 to 48, whatever numbering the chart shows.
class TSelectCrownSegmentationTeethWidget : public QWidget {
    Q_OBJECT

public:
    enum CrownSelectionMode {
        SegmentCrowns,
        SelectCrown,
        CorrectTeeth,  ///< that were found without the user
    };

    /// `jaws` as the document counts them.
    TSelectCrownSegmentationTeethWidget(const std::vector<int>& jaws, CrownSelectionMode mode, QWidget* parent);

    /// All called once the click is over.
    std::function<void(int tooth)> OnSelectionChanged;
    std::function<void(int tooth)> OnToothRemoved;
    std::function<void(int jaw)> OnJawSwitched;
    std::function<void(int from, int to)> OnTeethShifted;

    void ShowJaw(int jaw);
    /// `wanted` are those that may still get a crown; `selected` is one of either kind, or 0.
    void SetTeeth(const std::vector<int>& wanted, const std::vector<int>& crowns, int selected);

private:
    struct Jaw {
        TTeethView* chart;
        QGraphicsView* view;
        QToolButton* button;
    };
    void Connect(TTeethView& chart);

    const CrownSelectionMode m_mode;
    std::map<int, Jaw> m_jaws;
};
