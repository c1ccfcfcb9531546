#pragma once

#include <QPointer>

#include "foundation/widgets/assetlist/STLListWidgetItem.h"
#include "foundation/widgets/assetlist/STLListWidgetRemoteItem.h"

/// A row of the asset list. Its entry widget is made when the row is first seen; until then the row keeps
/// what the widget has to show.
class STLListRow : public STLListWidgetItem {
public:
    static constexpr int kind = UserType + 1;
    using TIcon = STLListWidgetRemoteItem::TIcon;

    STLListRow(const QString& name, TIcon icon)
        : STLListWidgetItem({}, kind), name(name), utf8(name.toUtf8()), icon(icon) {
        setData(Qt::UserRole, QString(name).remove(".zip"));
    }
    static STLListRow* From(QListWidgetItem* item) {
        return item && item->type() == kind ? static_cast<STLListRow*>(item) : nullptr;
    }

    bool IsRemote() const { return icon == TIcon::Download; }
    STLListWidgetRemoteItem* Entry() const { return entry; }
    /// Makes the widget, which the list will own.
    STLListWidgetRemoteItem* MakeEntry();

    void SetProgress(float value);
    /// Rates the name against the text in UTF-8 and marks the letters found. False without a match.
    bool Match(const QByteArray& text);
    void ClearMatch();

    const QString name;

private:
    void SetBolded(std::vector<uint8_t> positions);

    QByteArray utf8;
    TIcon icon;
    std::vector<uint8_t> bolded;
    std::optional<float> progress;
    QPointer<STLListWidgetRemoteItem> entry;
};
