/*
 * The dialog shows one connector at a time in four views and hands each dragged shape to its
 * source. Choose sets the place in the list, Follow fetches the scene for that place and fills the
 * name, the titles and the views, and ResetViews makes the views look anew. Edits and undo steps
 * end in Follow alone, so they don't go through ResetViews.
 */
#include "VexelView/cad/crowns/TCrownBridgeConnectorsEditWidget.h"

#include <QGridLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/workflows/HistoryButtons.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

TCrownBridgeConnectorsEditWidget::TCrownBridgeConnectorsEditWidget(Source source, int first, QWidget* parent)
    : QDialog(parent), m_source(std::move(source)) {
    setObjectName("CrownBridgeConnectorsEditWidget");
    setWindowTitle(tr("Edit Contours"));
    auto* const column = new QVBoxLayout(this);
    auto* const tools = new QHBoxLayout;
    column->addLayout(tools);
    const auto button = [&](const char* name, const QString& text, auto press) {
        QToolButton* const made = page::Button(tools, name, text);
        connect(made, &QToolButton::clicked, this, press, Qt::QueuedConnection);
        return made;
    };
    // At place 0 this wraps round to the largest std::size_t, which Choose turns down as out of
    // range.
    m_previous = button("btnPrevConnector", "<", [this] { Choose(m_place - 1); });
    m_name = page::Text(tools, "lblConnector", {});
    m_next = button("btnNextConnector", ">", [this] { Choose(m_place + 1); });
    tools->addStretch();
    QToolButton* const transform = page::Button(tools, "btnTransform", tr("Transform Middle Contour"), true);
    transform->setToolTip(tr("The points turn the contour instead of reshaping it, and the arrow tilts it."));
    connect(transform, &QToolButton::toggled, this, [this](bool on) {
        // The views are made further down in the order whole connector, first, middle, second, so
        // 1 + contour is the index in m_views. That order of the view() calls has to stay.
        for (const int view : {ConnectorView::None, ConnectorView::Middle}) m_views[1 + view]->SetTransforms(on);
    });
    button("btnResetViews", tr("Reset Views"), [this] { ResetViews(); });
    AddHistoryButtons(*tools);
    button("btnClose", tr("Close"), [this] { accept(); });

    auto* const grid = new QGridLayout;
    column->addLayout(grid, 1);
    const auto view = [&](ConnectorView::Contour contour, const char* name) {
        ConnectorView* const made = m_views.emplace_back(Named(new ConnectorView(contour, this), name));
        made->Changed = [this](const bridges::Connector& shape) {
            // The drag has to be over before a window opens.
            dispatch([this, shape] {
                // The shape is captured by value, as this runs after the callback has returned.
                // Follow then brings all four views up to date, not just the one that was dragged
                // in.
                m_source.change(m_source.connectors[m_place], shape);
                Follow();
            });
        };
        return made;
    };
    grid->addWidget(view(ConnectorView::None, "connectorView"), 0, 0, 1, 3);
    const std::pair<ConnectorView::Contour, const char*> sections[]{{ConnectorView::First, "firstSection"},
                                                                    {ConnectorView::Middle, "middleSection"},
                                                                    {ConnectorView::Second, "secondSection"}};
    for (const auto& [contour, name] : sections) {
        // The contour's number serves as the column of the grid too. Follow replaces the two outer
        // titles, and the middle one keeps this text.
        grid->addWidget(m_titles.emplace_back(new QLabel(tr("Central Section"))), 1, contour, Qt::AlignCenter);
        grid->addWidget(view(contour, name), 2, contour);
    }
    grid->setRowStretch(0, 1);
    grid->setRowStretch(2, 1);
    page::Text(column, "lblHint", tr("Drag the points of a contour. The one in its middle moves it."));

    xDocument::GetUndoManager()->RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
    const auto found = std::ranges::find(m_source.connectors, first);
    resize(parent->window()->size() * 0.9);
    // A connector that isn't in the list opens the first one instead.
    Choose(found == m_source.connectors.end() ? 0 : found - m_source.connectors.begin());
}

TCrownBridgeConnectorsEditWidget::~TCrownBridgeConnectorsEditWidget() {
    // The registered callback holds `this`, so it has to be gone before the dialog is. The undo
    // manager can be null here, hence the check.
    if (const auto& history = xDocument::GetUndoManager()) history->UnregisterLambda(this);
}

// A place out of range changes nothing. Follow comes first so that ResetViews works on the scene
// of the new connector.
void TCrownBridgeConnectorsEditWidget::Choose(std::size_t place) {
    if (place >= m_source.connectors.size()) return;
    m_place = place;
    Follow();
    ResetViews();
}

void TCrownBridgeConnectorsEditWidget::Follow() {
    const int connector = m_source.connectors[m_place];
    m_previous->setEnabled(m_place > 0);
    m_next->setEnabled(m_place + 1 < m_source.connectors.size());
    m_name->setText(m_source.name(connector));
    const auto scene = m_source.look(connector);
    // Without a scene the views keep what they showed, though the name and the arrows already
    // belong to the new place.
    if (!scene) return;
    m_titles.front()->setText(scene->sides[0]);
    m_titles.back()->setText(scene->sides[1]);
    for (ConnectorView* const view : m_views) view->Show(*scene);
}

void TCrownBridgeConnectorsEditWidget::ResetViews() {
    for (ConnectorView* const view : m_views) view->Look();
}
