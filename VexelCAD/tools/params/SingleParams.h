#pragma once

#include "VexelCAD/tools/params/declare.h"

/// Parameter objects of one element, for panels that are put together from single controls. The owner sets the members
/// of `Param` directly before the panel is built.

class xButtonParam : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Param, QString(), -1)
};

class xCheckboxParam : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Param, QString(), false, -1)
};

class xComboboxParam : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Param, QString(), {}, {}, 0, -1)
};

class xLabelParam : public QObject {
    Q_OBJECT
    PARAM_LABEL(Param, QString(), -1)
public:
    xLabelParam() { Param.BottomBorder = true; }
};

class xSliderParam : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Param, QString(), QString(), 0, 0, 1, 0.1f, -1)
};

class xSpacerParam : public QObject {
    Q_OBJECT
    PARAM_SPACER(Param, 0, -1)
};

/// A colour and what it stands for, side by side.
class xLegendRowParam : public QObject {
    Q_OBJECT
    PARAM_IMAGE(Color, 120)
    PARAM_LABEL(Text, QString(), 620)
};
