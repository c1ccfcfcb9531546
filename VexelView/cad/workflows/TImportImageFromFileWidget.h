#pragma once

#include <QDialog>

#include "VexelCAD/tools/base/Preview.h"
#include "VexelView/cad/workflows/PictureImport.h"

class ObjectsPreview;
class QFileDialog;
class TImageOrientationWidget;
class xMeshLabel;

/// Looks through folders for photographs of the patient, shows those that are marked, and asks from which side they
/// are.
class TImportImageFromFileWidget : public QDialog {
    Q_OBJECT
public:
    struct Choice {
        std::vector<PictureImport::Picture> pictures;  ///< none when he cancelled
        bool again = false;                            ///< he wants to take more
    };
    static Choice Ask(QWidget* parent);
    ~TImportImageFromFileWidget() override;

private:
    explicit TImportImageFromFileWidget(QWidget* parent);
    void ShowMarked();

    bool m_again = false;
    TImageOrientationWidget* m_side;
    QFileDialog* m_browser;
    ObjectsPreview* m_view;
    std::vector<std::shared_ptr<xMeshLabel>> m_shown;
    Preview m_reader;
};
