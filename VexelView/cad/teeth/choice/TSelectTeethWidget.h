#pragma once

#include <QWidget>
#include <functional>
#include <optional>

#include "VexelCAD/library/teeth/SelectTeeth.h"

class QGraphicsView;
class TTeethView;

/// Both jaws, for choosing teeth: by clicks, ranges with Shift, single ones with Control. Teeth are given by their
/// numbers from 11 to 48, whatever numbering the chart shows.
class TSelectTeethWidget : public QWidget {
    Q_OBJECT

public:
    /// `replaces`: a plain click chooses that tooth alone in its jaw.
    explicit TSelectTeethWidget(bool replaces, QWidget* parent);

    /// A click always chooses one tooth alone.
    void SetSingleSelection() { m_single = true; }
    void SetMaxillaMandibleOnly(bool maxilla);
    /// Between the jaws and the patient's sides.
    void showCrossHair();
    /// Only these can be chosen.
    void SetSelectable(const std::vector<int>& teeth);
    /// Those that are there look different from free places.
    void SetPresent(std::vector<int> teeth);
    /// These have a sign that they aren't shown.
    void SetHidden(const std::vector<int>& teeth);
    void SetSelection(std::vector<int> teeth);
    const std::vector<int>& GetSelection() const { return m_selection.teeth; }
    std::function<void()> SelectionChanged;       ///< by a click
    std::function<void(int tooth)> ToothMenu;     ///< asked for by a right click
    std::function<void(int tooth)> ToothPointed;  ///< by the mouse; 0: none any more

private:
    void Click(int tooth, Qt::KeyboardModifiers keys);
    /// A range may pass teeth that can't be chosen.
    void DropOthers();
    void UpdateTeethMap() const;

    struct Jaw {
        TTeethView* chart;
        QGraphicsView* view;
    };
    Jaw m_upper, m_lower;
    teeth::ToothSelection m_selection;
    std::vector<int> m_present;
    std::optional<std::vector<int>> m_selectable;
    const bool m_replaces;
    bool m_single = false;
};
