#pragma once

#include <QWidget>

class QLabel;
class TNerve;

/// A nerve in the list of its page: what it looks like, its name and its length. The list answers clicks on it.
class TNerveListWidgetItem : public QWidget {
    Q_OBJECT

public:
    explicit TNerveListWidgetItem(QWidget* parent = nullptr);

    /// `picture` may be null for a nerve that has no canal yet.
    void SetNerve(const TNerve& nerve, const QPixmap& picture);
    void updateName(const QString& name);
    void setSelected(bool selected);

private:
    QLabel *label_image, *label_nerve_name, *label_lenght;
};
