#pragma once

#include <QDialog>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QComboBox;
class T3DObjectWidget;
class TImplant;
class TMainForm;

/// The plan's surfaces as tiles. Each is chosen by a click, and becomes an object of the type below it.
class TImportFromPlannerUpdatedWidget : public QDialog {
    Q_OBJECT
public:
    explicit TImportFromPlannerUpdatedWidget(TMainForm& form);

    /// None when cancelled.
    std::vector<std::pair<const TImplant*, TCADObjectType>> showDialog();

private:
    TCADObjectType TypeOf(const TImplant& object) const;

    struct Tile {
        T3DObjectWidget* object;
        QComboBox* type;
        bool chosen = false;
    };
    TMainForm& m_form;
    std::vector<Tile> m_tiles;
};
