#pragma once

#include <QDialog>
#include <functional>
#include <vector>

class ObjectsPreview;
class QListWidget;
class xReconstructionBase;
class xVisualObject;

/// Lets the user choose among the surfaces of the document, which stand under the names of their workflows, and shows
/// the chosen ones beside the list.
class TSelectObjectToEditWidget : public QDialog {
    Q_OBJECT
public:
    struct Question {
        QString title = tr("Select Object To Edit");
        std::function<bool(const xVisualObject&)> offers = {};  ///< none: all of them
        const xVisualObject* first = nullptr;                   ///< chosen to begin with
        bool several = false;
    };
    TSelectObjectToEditWidget(const Question& question, QWidget* parent);

    struct Answer {
        std::vector<xVisualObject*> objects;            ///< none when cancelled, or when nothing is offered
        xReconstructionBase* reconstruction = nullptr;  ///< that the first one belongs to
    };
    Answer showDialog();

private:
    std::vector<xVisualObject*> GetSelectedLabels() const;
    void Fill(const Question& question);
    void ShowSelected();

    QListWidget* lstObjects;
    ObjectsPreview* m_preview;
};
