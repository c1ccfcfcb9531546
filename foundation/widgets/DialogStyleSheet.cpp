/*
 * Supplies one fixed style sheet as text, in which only the path of the check mark depends on
 * where the program is installed.
 */
#include "foundation/widgets/DialogStyleSheet.h"

#include <QCoreApplication>

QString DialogStyleSheet() {
    // Where two matching rules are equally specific, the later one wins, so the order of the
    // states matters: a button that is both hovered and pressed gets the pressed colours because
    // :pressed stands after :hover and :checked. A more specific rule wins wherever it stands,
    // which is why buttons in a QDialogButtonBox get a width of 200px although the plain
    // QPushButton rule with 50px follows later. Selectors such as [fullBorder=true] match dynamic
    // properties, and Qt doesn't evaluate them again by itself when a property changes after the
    // sheet was applied.
    static const char* const rules = R"(
QLabel[dialogTitleLabel=true] { font-size: 16pt; font-family: "Roboto Regular"; }
*[bottomBorder=true] { border-bottom: 1px solid #78a7d5; }
*[fullBorder=true] { border: 1px solid #78a7d5; }
QDialogButtonBox > QPushButton { width: 200px; }
QWidget { background-color: rgba(41, 110, 179, 100%); color: #BBD4EE; border: none; }
QTabBar { border-bottom: none; }
QTabBar::tab { background-color: rgba(41, 110, 179, 100%); color: #78a7d5; border-bottom: 1px solid #78a7d5; padding: 10px 20px 10px 20px; width: 85px; }
QFrame[groupHeaderFrame=true] { border-bottom: 1px solid #78a7d5; }
QFrame[groupHeaderFrame=true] > QLabel { font-family: "Roboto Bold"; font-size: 10pt; }
QTabBar::tab:selected { background-color: rgba(41, 110, 179, 100%); color: white; border: 1px solid #78a7d5; border-bottom: none; }
QLineEdit { border: 1px solid #bbd4ee; }
QLineEdit:disabled, QSpinBox:disabled, QDoubleSpinBox:disabled { color: #1a5188; border: 1px solid #1a5188; }
QPushButton, QToolButton { height: 30px; border: 1px solid #BBD4EE; background-color: rgba(41, 110, 179, 100%); font-family: "Roboto Medium Regular"; font-size: 10pt; color: #bbd4ee; }
QPushButton { width: 50px; }
QToolButton:hover, QPushButton:hover { background-color: #205b96; }
QToolButton:!hover, QPushButton:!hover { background-color: #296eb3; }
QToolButton:checked, QPushButton:checked { background-color: #BBD4EE; color: #205b96; padding: 0px; }
QToolButton:disabled, QPushButton:disabled { color: #1a5188; border: 1px solid #1a5188; }
QToolButton:pressed, QPushButton:pressed { background-color: #16416c; border: 1px solid white; padding: 0px; }
QPushButton[closeXButton=true] { border: none; width: 35px; font-family: "Roboto Medium Regular"; font-size: 14pt; }
QPushButton[okCancelButton=true] { width: 200px; }
QSlider { min-height: 20px; }
QScrollBar:vertical { max-width: 8px; }
QScrollBar:horizontal { max-height: 8px; }
QScrollBar::handle { background: #A1CBFB; }
QScrollBar::left-arrow, QScrollBar::right-arrow, QScrollBar::add-page, QScrollBar::sub-page, QScrollBar::add-line { background: #205287; }
QToolTip { color: black; }
QSpinBox, QDoubleSpinBox { border: 1px solid #bbd4ee; height: 20px; min-width: 150px; max-width: 150px; }
QSpinBox::up-button, QDoubleSpinBox::up-button { background-color: #D0E3FF; margin-bottom: 2px; }
QSpinBox::down-button, QDoubleSpinBox::down-button, QComboBox::drop-down { background-color: #D0E3FF; margin-top: 2px; }
QSpinBox::up-arrow, QSpinBox::down-arrow, QDoubleSpinBox::up-arrow, QDoubleSpinBox::down-arrow, QComboBox::down-arrow { background-color: #236DB6; width: 5px; height: 5px; }
QComboBox { background-color: rgba(41, 110, 179, 100%); color: #bbd4ee; border: 1px solid #78a7d5; }
QCheckBox::indicator { width: 13px; height: 13px; border: 1px solid #bbd4ee; }
QCheckBox::indicator:checked { image: url(%1/../Resources/marks/check.svg); }
)";
    // replace() touches only the exact text %1, so the percent signs in "100%" survive. A program
    // in /opt/app/bin gets url(/opt/app/bin/../Resources/marks/check.svg).
    return QString(rules).replace("%1", QCoreApplication::applicationDirPath());
}
