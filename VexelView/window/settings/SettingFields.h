#pragma once

#include <QColor>
#include <QString>
#include <functional>
#include <vector>

class QAbstractButton;
class QAbstractSlider;
class QComboBox;
class QDoubleSpinBox;
class QSpinBox;
class TButton;

/// Controls that show the user's settings. What they show is stored for all of them at once.
/// A control limits the value that it shows to its own range.
class SettingFields {
public:
    struct Key {
        QString Group, Name;
    };
    void Bind(QAbstractButton* control, Key key, bool standard);
    void Bind(QSpinBox* control, Key key, int standard);
    void Bind(QComboBox* control, Key key, int standard);      ///< by index
    void BindData(QComboBox* control, Key key, int standard);  ///< by the entries' numbers
    void Bind(QDoubleSpinBox* control, Key key, double standard);
    void Bind(QAbstractSlider* control, Key key, double standard);
    void Bind(TButton* control, Key key, QColor standard);
    void BindText(TButton* control, Key key, const char* standard);  ///< a colour as "r, g, b"

    void Store() const;

private:
    std::vector<std::function<void()>> m_store;
};
