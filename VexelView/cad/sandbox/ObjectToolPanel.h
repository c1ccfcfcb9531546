#pragma once

#include <QWidget>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelView/cad/sandbox/SandboxObjects.h"
#include "foundation/dispatch/dispatch.h"

class QComboBox;
class QVBoxLayout;

/// A tool of the sandbox for one object, which the user chooses in a list above its controls.
class ObjectToolPanel : public QWidget, public qv::enable_dispatch_t, private IxObjectsChangeEvent {
public:
    struct Tool {
        TTool kind = TTool::None;
        QString label = {};  ///< above the list
        /// In place of the tool's controls.
        std::function<QWidget*(xVisualObject& object, QWidget* parent)> panel = {};
        sandboxobjects::Suits suits = {};
        int first = -1;       ///< the object that it begins with, when that suits
        bool isOnce = false;  ///< the tool ends with each thing that it makes, and begins again
        QString nothing = {};
        bool namesObjects = false;  ///< the tool has its own menus at the objects' names
    };
    ObjectToolPanel(Tool tool, QWidget* parent);
    ~ObjectToolPanel() override;

    /// Chooses an object that is there.
    void Open(int id);

protected:
    virtual void Start(const xVisualObject& object);

private:
    void Fill();
    /// The user also chooses at the names in the views.
    void OfferNames(const xVisualObject& object);
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;

    const Tool m_tool;
    QVBoxLayout* m_column;
    QComboBox* m_objects;
    QWidget *m_content = nullptr, *m_nothing;
    int m_opened = -1;
    bool m_waiting = false;
};
