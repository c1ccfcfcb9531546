#pragma once

#include <QWidget>
#include <memory>
#include <vector>

class BorrowedLook;
class QComboBox;
class xReconstruction;

/// Lets the user choose a photograph of the patient to be shown behind the teeth. Gum under new teeth goes meanwhile,
/// so that the lips are seen.
class PictureBackdrop : public QWidget {
    Q_OBJECT
public:
    PictureBackdrop(const xReconstruction& workflow, QWidget* parent);
    ~PictureBackdrop() override;

private:
    void Show(int id);

    const xReconstruction& m_workflow;
    QComboBox* cmbPicture;
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden, m_gum;
};
