#pragma once

#include <QStackedWidget>

/// Is as large as the page that it shows needs: the hidden ones don't stretch it.
class PageStack : public QStackedWidget {
public:
    explicit PageStack(QWidget* parent = nullptr);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override;
    int heightForWidth(int width) const override;
};
