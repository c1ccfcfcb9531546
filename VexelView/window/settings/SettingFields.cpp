/*
 * Ties controls to stored settings. Binding shows the stored value, or the standard one, and
 * queues a closure that writes the control's value back; Store runs the closures in the order of
 * binding. They hold plain pointers, so the controls must still exist when Store is called.
 */
#include "VexelView/window/settings/SettingFields.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QSpinBox>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/TButton.h"

// Writing only a changed state keeps a standard value that was merely shown from becoming a stored
// one. Switching on and off again writes nothing either.
void SettingFields::Bind(QAbstractButton* control, Key key, bool standard) {
    control->setChecked(ReadIntegerSetting(key.Group, key.Name, standard) != 0);
    // What the user leaves alone may depend on the computer.
    m_store.push_back([=, before = control->isChecked()] {
        if (control->isChecked() != before) WriteIntegerSetting(key.Group, key.Name, control->isChecked());
    });
}

// The range must be set before binding: a plain QSpinBox ends at 99 and would turn a stored 4000
// into 99, which Store would then write.
void SettingFields::Bind(QSpinBox* control, Key key, int standard) {
    control->setValue(ReadIntegerSetting(key.Group, key.Name, standard));
    m_store.push_back([=] { WriteIntegerSetting(key.Group, key.Name, control->value()); });
}

void SettingFields::Bind(QComboBox* control, Key key, int standard) {
    control->setCurrentIndex(ReadIntegerSetting(key.Group, key.Name, standard));
    m_store.push_back([=] { WriteIntegerSetting(key.Group, key.Name, control->currentIndex()); });
}

void SettingFields::BindData(QComboBox* control, Key key, int standard) {
    // findData gives -1 for a number that no entry has. The first entry is shown then, and Store
    // writes its number.
    control->setCurrentIndex(std::max(0, control->findData(ReadIntegerSetting(key.Group, key.Name, standard))));
    m_store.push_back([=] { WriteIntegerSetting(key.Group, key.Name, control->currentData().toInt()); });
}

void SettingFields::Bind(QDoubleSpinBox* control, Key key, double standard) {
    control->setValue(ReadFloatSetting(key.Group, key.Name, standard));
    m_store.push_back([=] { WriteFloatSetting(key.Group, key.Name, control->value()); });
}

void SettingFields::Bind(QAbstractSlider* control, Key key, double standard) {
    // A slider holds whole numbers: 12.7 is shown as 12 and stored as 12.
    control->setValue(int(ReadFloatSetting(key.Group, key.Name, standard)));
    m_store.push_back([=] { WriteFloatSetting(key.Group, key.Name, control->value()); });
}

void SettingFields::Bind(TButton* control, Key key, QColor standard) {
    control->setColorToButton(ReadColorSetting(key.Group, key.Name, standard));
    m_store.push_back([=] { WriteColorSetting(key.Group, key.Name, control->getColor()); });
}

void SettingFields::BindText(TButton* control, Key key, const char* standard) {
    control->setColorToButton(getRGBFromString(ReadStringSetting(key.Group, key.Name, standard)));
    m_store.push_back([=] { WriteStringSetting(key.Group, key.Name, getStringFromRGB(control->getColor())); });
}

void SettingFields::Store() const {
    for (const auto& store : m_store) store();
}
