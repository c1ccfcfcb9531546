#pragma once

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelView/cad/crowns/CrownPanel.h"

/// The line on each crown below which it becomes part of its abutment.
class EmergenceMarginsPanel : public CrownPanel {
public:
    EmergenceMarginsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~EmergenceMarginsPanel() override;

private:
    bool IsDone(const CrownDesign& design, int tooth) const override;
    void OnToothChosen() override;
    void Take(const xMarginLine& line, const QString& step);

    std::map<int, xMarginLine> m_lines;  ///< as they were clicked, to go on with
};
