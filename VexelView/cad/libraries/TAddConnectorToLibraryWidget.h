#pragma once

#include <QDialog>
#include <array>

#include "VexelView/cad/libraries/Catalogue.h"

class CataloguePreview;
class QCheckBox;
class QLabel;
class QPushButton;

/// Takes the two halves of a connector from files.
class TAddConnectorToLibraryWidget : public QDialog {
    Q_OBJECT
public:
    explicit TAddConnectorToLibraryWidget(QWidget* parent);
    /// Of the upper half and of the lower one.
    QStringList GetFiles() const { return {m_halves[0].file, m_halves[1].file}; }
    bool GetScaling() const;

private:
    struct Half {
        QString file;
        std::shared_ptr<xPolyData> mesh;
        QLabel* label;
    };
    void Load(std::size_t half);

    std::array<Half, 2> m_halves;
    QCheckBox* m_scaling;
    CataloguePreview* m_preview;
    QPushButton* m_ok;
};
