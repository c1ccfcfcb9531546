#pragma once

#include <QWidget>
#include <map>
#include <vector>

#include "VexelCAD/document/xInputMode.h"

class QAbstractButton;
class QHBoxLayout;

/// The free-form tools as a row of icons. It shows while a page or a tool offers them through the input mode, and
/// follows tools that others switch on. A click on the current one switches it off. In a view the arrow keys to the
/// left and right, or those that the settings name, go on to its neighbours.
class TFreeformToolsPalette : public QWidget {
    Q_OBJECT
public:
    enum Tool : int {
        None = 0,
        Add = 1,
        Remove = 2,
        Fill = 3,
        Scrape = 4,
        Smooth = 5,
        LocalDeformation = 6,
        CuspsDeformation = 7,  ///< where the settings have it
        Paint = 8,
        Erase = 9,
        Brush = 10,
        CutByArea = 11,
        Lasso = 12,
    };
    /// Rows that not every page offers.
    enum Row : short { Always = 0, InSlices = 1, Cuts = 2 };

    /// `controls`, which may be null, is the panel of the active tool; it stands below the icons.
    explicit TFreeformToolsPalette(QWidget* controls = nullptr, QWidget* parent = nullptr);
    ~TFreeformToolsPalette() override;

    /// The tools that are offered, in the order of their icons.
    std::vector<TTool> GetEnabledTools() const;
    Tool GetCurrent() const { return m_current; }
    void SetTool(Tool tool);

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void Step(int way);
    std::vector<Tool> GetOffered() const;
    TTool Translate(Tool tool) const;
    void Offer(bool enabled);
    void ShowCurrent(Tool tool);
    void OnToolChanged(TTool tool, TToolLayer layer);

    QWidget* const m_controls;
    std::map<Tool, QAbstractButton*> m_buttons;
    std::map<Row, QWidget*> m_rows;
    Tool m_current = None;
    TToolLayer m_layer = TToolLayer::Default;
    bool m_volume = false;
    int m_optional = Always;
    xInputMode::MakeParameters m_makeParameters;
};
