#pragma once

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelView/cad/workflows/ListStates.h"
#include "foundation/widgets/ScreenScale.h"

/// What the user has put onto a guide. One of it is worked on.
class PlacedList : public QListWidget {
public:
    PlacedList(const char* name, QVBoxLayout& column) {
        constexpr int High = 80;
        setObjectName(name);
        setMaximumHeight(adjustHeight(High));
        column.addWidget(this);
        connect(this, &QListWidget::currentRowChanged, this, [this] { ShowListStates(*this); });
    }
    /// A new one is selected.
    void Show(const QStringList& names) {
        const int row = names.size() > count() ? names.size() - 1 : std::min(currentRow(), names.size() - 1);
        {
            const QSignalBlocker silent(this);
            clear();
            addItems(names);
        }
        setCurrentRow(row);
    }
};
