/*
 * The dialog knows connectors by number alone: their names, their scenes and the changes to them
 * all go through the functions in Source.
 */
#pragma once

#include <QDialog>

#include "VexelView/cad/crowns/ConnectorView.h"
#include "foundation/dispatch/dispatch.h"

class QLabel;
class QToolButton;

/// One connector after the other in four views, in which its contours are drawn.
class TCrownBridgeConnectorsEditWidget : public QDialog, public qv::enable_dispatch_t {
    Q_OBJECT
public:
    struct Source {
        std::vector<int> connectors;  ///< by their first teeth
        std::function<QString(int connector)> name;
        std::function<std::optional<ConnectorScene>(int connector)> look;
        std::function<void(int connector, const bridges::Connector& shape)> change;
    };
    TCrownBridgeConnectorsEditWidget(Source source, int first, QWidget* parent);
    ~TCrownBridgeConnectorsEditWidget() override;

private:
    void Choose(std::size_t place);
    void Follow();
    void ResetViews();

    const Source m_source;
    // An index in m_source.connectors, not the number of a connector.
    std::size_t m_place = 0;
    QToolButton *m_previous, *m_next;
    QLabel* m_name;
    std::vector<QLabel*> m_titles;
    // The whole connector first, then the three sections from left to right.
    std::vector<ConnectorView*> m_views;
};
