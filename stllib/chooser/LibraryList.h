#pragma once

#include <QListWidget>
#include <functional>
#include <vector>

namespace stllib {

/// A list of library records. Its signal tells what the user chose, by mouse or keyboard; choosing from code is silent.
class LibraryList : public QListWidget {
    Q_OBJECT

public:
    explicit LibraryList(QWidget* parent = nullptr);

    /// Whether a second click on the chosen entry takes the choice back.
    void canDeselect(bool on) { m_canDeselect = on; }

    template <class Record>
    void Fill(const std::vector<Record>& records, const std::function<QString(const Record&)>& text = &Name<Record>) {
        clear();
        for (const Record& record : records) {
            auto* item = new QListWidgetItem(text(record), this);
            item->setData(Qt::UserRole, QVariant::fromValue(record));
            item->setToolTip(item->text());
        }
    }
    template <class Record>
    std::optional<Record> Current() const {
        const QListWidgetItem* item = currentItem();
        return item ? std::optional(item->data(Qt::UserRole).value<Record>()) : std::nullopt;
    }
    /// The first entry with exactly this text; false, with the choice as it was, when there is none.
    bool Select(const QString& text);
    bool SelectFirst();

signals:
    /// Null after the choice was taken back.
    void objectSelected(QListWidgetItem* item);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    template <class Record>
    static QString Name(const Record& record) {
        return record.name;
    }

    bool m_canDeselect = false;
    QListWidgetItem* m_before = nullptr;  ///< chosen when the button went down
};

}  // namespace stllib
