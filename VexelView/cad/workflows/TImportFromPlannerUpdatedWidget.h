#pragma once

#include <QDialog>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QComboBox;
class T3DObjectWidget;
class TSurface;
class TMainForm;

/// The plan's surfaces as tiles. Each is chosen by a click, and becomes an object of the type below it.
class TImportFromPlannerUpdatedWidget : public QDialog {
    Q_OBJECT
public:
    explicit TImportFromPlannerUpdatedWidget(TMainForm& form);

    /// None when cancelled.
    std::vector<std::pair<const TSurface*, TCADObjectType>> showDialog();
    /// Lets the user choose one of some surfaces, whatever they are. Null when cancelled.
    static const TSurface* AskForOne(TMainForm& form, const QString& title, const std::vector<TSurface*>& objects);

private:
    TImportFromPlannerUpdatedWidget(TMainForm& form, const std::vector<TSurface*>& objects, bool one);
    void Click(std::size_t place);
    TCADObjectType TypeOf(const TSurface& object) const;

    struct Tile {
        T3DObjectWidget* object;
        QComboBox* type;
        bool chosen = false;
    };
    TMainForm& m_form;
    const bool m_one;
    std::vector<Tile> m_tiles;
};
