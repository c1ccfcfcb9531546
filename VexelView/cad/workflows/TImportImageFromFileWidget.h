#pragma once

#include <QDialog>

#include "VexelView/cad/workflows/PictureImport.h"

class QFileDialog;
class TImageOrientationWidget;

/// Looks through folders for photographs of the patient, shows those that are marked, and asks from which side they
/// are.
class TImportImageFromFileWidget : public QDialog {
    Q_OBJECT
public:
    struct Choice {
        std::vector<PictureImport::Picture> pictures;  ///< none when he cancelled
        bool again = false;                            ///< he wants to take more
    };
    static Choice Ask(QWidget* parent, TCADObjectType side = TCADObjectType::FrontPicture);

private:
    explicit TImportImageFromFileWidget(QWidget* parent);

    bool m_again = false;
    TImageOrientationWidget* m_side;
    QFileDialog* m_browser;
};
