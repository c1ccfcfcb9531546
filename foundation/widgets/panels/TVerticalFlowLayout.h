#pragma once

#include <QLayout>
#include <memory>
#include <vector>

/// Places its items from top to bottom and begins another column where the height is used up.
class TVerticalFlowLayout : public QLayout {
public:
    /// The side at which the first column stands.
    enum Alignment { Left, Right };

    TVerticalFlowLayout(int margin, int hSpacing, int vSpacing);
    ~TVerticalFlowLayout() override;

    void setAlignment(Alignment side);
    /// Further room between the items of a column.
    void setOverlaySpacing(int pixels);

    void addItem(QLayoutItem* item) override { items.emplace_back(item); }
    int count() const override { return static_cast<int>(items.size()); }
    QLayoutItem* itemAt(int index) const override;
    QLayoutItem* takeAt(int index) override;
    Qt::Orientations expandingDirections() const override { return {}; }
    /// Wide enough for the columns that the height of the parent needs.
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    void setGeometry(const QRect& rect) override;

private:
    /// Where each visible item stands in a room of this height, the first column at x = 0.
    std::vector<std::pair<QLayoutItem*, QRect>> Arrange(int height) const;

    std::vector<std::unique_ptr<QLayoutItem>> items;
    int hSpacing;
    int vSpacing;
    int overlaySpacing = 0;
    Alignment alignment = Left;
};
