#pragma once

#include <QWidget>
#include <map>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QToolButton;
class xDocument;

/// The patient's photographs, a button for each side. A press brings one, or tells which of them are to go with a
/// design.
class PictureSlots : public QWidget {
    Q_OBJECT
public:
    PictureSlots(xDocument& document, QWidget* parent);

    /// By their numbers.
    std::vector<int> GetChosen() const;
    bool HasFrontAndSide() const;

private:
    struct Slot {
        QToolButton* button;
        std::map<int, bool> pictures;  ///< whether they are chosen
        bool IsChosen() const;
    };
    /// Those that are new are chosen.
    void Find();
    void Open(TCADObjectType side);
    void Import(TCADObjectType side);

    xDocument& m_document;
    std::map<TCADObjectType, Slot> m_slots;
};
