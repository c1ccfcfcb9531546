#pragma once

#include <QWidget>

class TButton;

/// The button that ends the drawing of an outline, over the view in which it is drawn.
class TFinishToolbar : public QWidget {
    Q_OBJECT

public:
    TFinishToolbar(const QString& text, QWidget* parent);

    TButton* finishButton;
};
