#pragma once

#include <QWidget>
#include <memory>
#include <vector>

class BorrowedLook;
class QComboBox;
class xMeshLabel;
class xReconstruction;

/// Shows a photograph of the patient behind the teeth, seen from where it was taken. Only those that were matched to a
/// scan are offered. Gum under new teeth goes meanwhile, so that the lips are seen.
class PictureBackdrop : public QWidget {
    Q_OBJECT
public:
    PictureBackdrop(const xReconstruction& workflow, QWidget* parent);
    ~PictureBackdrop() override;

private:
    void Show(int id);

    const xReconstruction& m_workflow;
    QComboBox* cmbPicture;
    std::unique_ptr<xMeshLabel> m_picture;  ///< not in the document
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden, m_gum;
};
