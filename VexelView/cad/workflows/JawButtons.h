#pragma once

#include <QWidget>
#include <functional>
#include <map>
#include <vector>

class QToolButton;

/// One button for each jaw that has something, of which one is on. Hidden when there is no choice.
class JawButtons : public QWidget {
public:
    JawButtons(const std::vector<int>& jaws, const std::function<void(int jaw)>& chosen, QWidget* parent);

    void Check(int jaw);

private:
    std::map<int, QToolButton*> m_buttons;
};
