#pragma once

#include <QTreeWidget>

/// A short list that the user keeps: its top-level items are saved to a text file and reordered by dragging.
class TTreeWidget : public QTreeWidget {
    Q_OBJECT
public:
    explicit TTreeWidget(QWidget* parent = nullptr);

    /// Style sheet colours for setBlackStyleSheet; an empty text keeps the one there is.
    void setColors(QString background, QString border);
    void setBlackStyleSheet();
    void setName(QString newName) { name = newName; }
    QString getName() const { return name; }

    /// A line for each top-level item, its columns parted by ":::". False, with the file as it was, when it
    /// can't be written.
    bool saveToFile(QString fileName) const;
    /// Appends the items of the file. False when it can't be read.
    bool loadFromFile(QString fileName);

signals:
    void treeClicked();
    void treeChanged();
    void keyPressed(int key);

public slots:
    void updateWidget(int) { viewport()->update(); }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString name;
    QString backgroundColor = "rgba(90, 90, 90, 50%)";
    QString borderColor = "#797979";
    QPoint dragStart;
};
