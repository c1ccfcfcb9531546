#pragma once

#include <QObject>
#include <QString>
#include <QVector>
#include <functional>

/// A parameter object's place in a panel.
struct TWidgetParam {
    /// "Append" as the name is no title and opens no section.
    TWidgetParam(const QString& name, QObject* params, bool collapsible, bool joinPrevious)
        : mName(name), mParams(params), mCollapsible(collapsible), mJoinPrevious(joinPrevious) {}
    TWidgetParam() = default;

    QString mName, mIconPath;
    QObject* mParams = nullptr;  ///< not owned
    bool mCollapsible = false;   ///< its elements stand in a section that opens and closes
    bool mJoinPrevious = false;  ///< in the section opened last, under a title
    std::function<void(bool)> mOnToggled;
    bool mNoHeaderButton = false;  ///< a section without a name, which is always there
};
using TWidgetParams = QVector<TWidgetParam>;

/// The parameter objects of planner pages.
class TWidgetParamsBase : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    virtual void OnShow() {}
    virtual void OnHide() {}
    /// Whether its panel is built at once, and not only when it is shown.
    Q_INVOKABLE bool RegisterToolParamsChange() const { return false; }

signals:
    void NotifyWidgetParamsClear();
    void NotifyWidgetParamsChanged();
};
