#pragma once

#include <QObject>
#include <functional>
#include <map>
#include <optional>
#include <vector>

class QToolButton;
class xVisualObject;

/// Lets a button show objects: a click does it at once, holding it fades them in, with Control they become solid. Each
/// is one step of undo.
class ShowButton : public QObject {
public:
    struct Targets {
        std::vector<xVisualObject*> shown, hidden;
    };
    /// `toggles`: a click hides the objects when some of them are to be seen.
    ShowButton(QToolButton* button, QString step, std::function<Targets()> find, bool toggles);

private:
    void Fade(double opacity);
    void EndFade();
    void Click() const;
    void Keep(const Targets& targets, std::optional<bool> visible,
              const std::function<double(const xVisualObject&)>& opacity) const;

    const QString m_step;
    const std::function<Targets()> m_find;
    const bool m_toggles;
    std::map<int, std::pair<double, bool>> m_before;  ///< while the button is held
};
