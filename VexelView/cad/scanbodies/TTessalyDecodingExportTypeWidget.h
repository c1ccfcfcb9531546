#pragma once

#include <QDialog>
#include <optional>

class QDoubleSpinBox;

/// Asks whether scan bodies are to be taken out of a scan, and so far around them the gum is made anew.
class TTessalyDecodingExportTypeWidget : public QDialog {
    Q_OBJECT
public:
    /// In mm; empty: they stay.
    static std::optional<float> Run(const QString& question, float toleranceOffset, QWidget* parent);

private:
    TTessalyDecodingExportTypeWidget(const QString& question, float toleranceOffset, QWidget* parent);

    QDoubleSpinBox* const m_offset;
};
