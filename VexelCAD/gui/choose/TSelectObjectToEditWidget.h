#pragma once

#include <QDialog>
#include <functional>

class ObjectsPreview;
class QListWidget;
class xReconstructionBase;
class xVisualObject;

/// Lets the user choose one of the surfaces of the document, which stand under the names of their workflows, and shows
/// it beside the list.
class TSelectObjectToEditWidget : public QDialog {
    Q_OBJECT
public:
    struct Question {
        QString title = tr("Select Object To Edit");
        std::function<bool(const xVisualObject&)> offers = {};  ///< none: all surfaces, but no volumes
        QString import = {};  ///< a button for taking a file in place of one of them; empty: there is none
    };
    TSelectObjectToEditWidget(const Question& question, QWidget* parent);

    struct Answer {
        xVisualObject* object = nullptr;                ///< null when cancelled, or when nothing is offered
        xReconstructionBase* reconstruction = nullptr;  ///< that it belongs to
        bool isImport = false;                          ///< also when there was nothing else to choose
    };
    Answer showDialog();

private:
    xVisualObject* GetSelectedLabel() const;
    void Fill(const Question& question);
    void ShowSelected();

    QListWidget* lstObjects;
    ObjectsPreview* m_preview;
    const bool m_mayImport;
    bool m_isImport = false;
};
