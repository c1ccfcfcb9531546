#pragma once

#include <QDialog>
#include <optional>

class QVBoxLayout;
struct StackedPlan;

/// Asks which kind of guides that stack is to be made. Refuses kinds that the plan's pins don't fit.
class TVadoraPluginGuideTypeSelectionWidget : public QDialog {
    Q_OBJECT
public:
    /// By the number that the workflow has for it; nothing when cancelled.
    static std::optional<int> Ask(const StackedPlan& plan, QWidget* parent);

private:
    TVadoraPluginGuideTypeSelectionWidget(const StackedPlan& plan, QWidget* parent);
    struct Kind {
        const char* name;
        QString text;
        int choice;
    };
    void AddGroup(QVBoxLayout& column, const QString& title, const std::vector<Kind>& kinds);
    void Take(int choice);

    const StackedPlan& m_plan;
    int m_choice = 0;
};
