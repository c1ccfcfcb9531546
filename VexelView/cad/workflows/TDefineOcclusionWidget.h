#pragma once

#include <QDialog>
#include <vector>

class ObjectsPreview;
class QComboBox;
class xDocument;
class xMeshLabel;

/// Asks which two scans bite on each other.
class TDefineOcclusionWidget : public QDialog {
    Q_OBJECT
public:
    struct Jaws {
        xMeshLabel *lower = nullptr, *upper = nullptr;
    };
    /// Of the project's own objects.
    static std::vector<xMeshLabel*> FindScans(const xDocument& document);
    /// Both null when cancelled.
    static Jaws Ask(const std::vector<xMeshLabel*>& scans, QWidget* parent);

private:
    TDefineOcclusionWidget(const std::vector<xMeshLabel*>& scans, QWidget* parent);
    Jaws GetChosen() const;
    void accept() override;

    const std::vector<xMeshLabel*> m_scans;
    QComboBox *m_lower, *m_upper;
    ObjectsPreview* m_preview;
};
