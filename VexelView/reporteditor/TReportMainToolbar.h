#pragma once

#include <QFrame>
#include <functional>
#include <vector>

class QBoxLayout;
class QLabel;
class QToolButton;
class TTemplateEditor;

/// The commands of the report editor. Some are there only while a template is edited, others only while it isn't.
class TReportMainToolbar : public QFrame {
    Q_OBJECT

public:
    explicit TReportMainToolbar(TTemplateEditor& editor);

    void editButtonSlt(bool edit);
    void ShowPage(int page, int count);
    void ShowTitle(const QString& title);

private:
    enum class In { Report, Template, Both };
    QToolButton* Add(const char* name, const char* icon, const QString& text, const QString& hint, In mode,
                     std::function<void()> act);
    void AddMenus();

    TTemplateEditor& m_editor;
    QBoxLayout* m_row;
    QLabel *m_page, *m_title;
    QToolButton *m_previous, *m_next, *m_remove;
    std::vector<std::pair<QToolButton*, In>> m_buttons;
};
