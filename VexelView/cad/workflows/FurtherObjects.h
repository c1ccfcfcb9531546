#pragma once

#include <QWidget>
#include <functional>
#include <vector>

class QListWidget;
class TMainForm;
class xDocument;
class xVisualObject;

/// What the user brought besides jaws and waxups, such as the gum, the face or other surfaces. What is ticked is to be
/// seen with a design.
class FurtherObjects : public QWidget {
    Q_OBJECT
public:
    FurtherObjects(TMainForm& form, xDocument& document, QWidget* parent);

    std::vector<const xVisualObject*> GetChosen() const;
    std::function<void()> Changed, Imported;

private:
    /// Gum and faces are ticked when they are new.
    void Find();
    void Import();

    TMainForm& m_form;
    xDocument& m_document;
    QListWidget* lstGeneric;
};
