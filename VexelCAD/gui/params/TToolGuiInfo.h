#pragma once

#include <QPair>
#include <QString>
#include <QVector>
#include <vector>

/// The methods of an element by the places that its kind gives them: their numbers in the meta-object, and their names.
using TToolMethods = QVector<QPair<int, QString>>;

enum class TGUIItem {
    Parameter,
    Function,
    Label,
    Image,
    Combobox,
    Line,
    Spacer,
    ActiveTool,
    LineEdit,
    Collapsible,
    ViewWidget,
    List,
};

/// What a part of a parameter object shows, in the order of its declaration.
struct TToolGuiInfo {
    struct Element {
        TGUIItem Kind;
        QString Name;
        int ValueType = 0;  ///< of a parameter: the meta-type of its value
        TToolMethods Methods;
        std::vector<TToolGuiInfo> Children;  ///< of a collapsible: one
    };
    std::vector<Element> mElements;
};
