#pragma once

#include <QWidget>
#include <memory>
#include <vector>

class QComboBox;
class QLineEdit;
class QSettings;
class QPushButton;

enum class GuideTool { ImplantSleeve, PinSleeve, ImplantModel, PinModel };

/// The user's own sleeves, or the tools that make room for analogs in printed models. Each is saved by itself, and then
/// the library offers it.
class GuideToolEditor : public QWidget {
    Q_OBJECT

public:
    explicit GuideToolEditor(GuideTool kind, QWidget* parent = nullptr);
    ~GuideToolEditor() override;

    /// The files have changed.
    void Reload();

private:
    void List(const QString& selected);
    void Show();
    void New();
    /// False when it can't be: the user was told why.
    bool Save(const QString& name);
    void SaveAs();
    void Delete();
    void Changed();

    const GuideTool m_kind;
    std::unique_ptr<QSettings> m_records;
    QComboBox* m_names;
    std::vector<QWidget*> m_fields;  ///< in the order of their kind's table
    std::vector<QPushButton*> m_needRecord;
};

/// The section of such a tool with its measures named as the editor does.
class GuideToolDrawing : public QWidget {
public:
    explicit GuideToolDrawing(GuideTool kind) : m_kind(kind) {}
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const GuideTool m_kind;
};
