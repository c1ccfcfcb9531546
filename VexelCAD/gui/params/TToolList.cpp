/*
 * Fills a list with the object's items and passes the selected row both ways.
 * OnParameterAllChanged rebuilds the rows with signals blocked and then has OnParameterChanged
 * restore the selection, which clearing has lost. If hiding or removing is offered, RowWidget
 * supplies a widget with buttons for each row, and a button hands its row number to the object's
 * method.
 */
#include "VexelCAD/gui/params/TToolList.h"

#include <QHBoxLayout>
#include <QLabel>

#include "foundation/widgets/TButton.h"

TToolList::TToolList(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QWidget(parent),
      ToolElement(params, methods, 11, 12),
      m_caption(new QLabel(this)),
      m_rows(new QListWidget(this)) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_caption);
    layout->addWidget(m_rows);

    OnParameterAllChanged();
    m_element.On(2, this, [this] { OnParameterChanged(); });
    m_element.On(10, this, [this] { OnParameterAllChanged(); });
    m_element.On(21, this, [this] { OnParameterAllChanged(); });
    FollowVisible(this, 6, 7);
    FollowEnable(m_rows, 8, 9);
    connect(m_rows, &QListWidget::currentRowChanged, this, [this](int row) { m_element.Set(1, row); });
}

void TToolList::OnParameterAllChanged() {
    const QSignalBlocker quiet(m_rows);
    const auto caption = m_element.Get(3, QString());
    m_caption->setText(caption);
    m_caption->setVisible(!caption.isEmpty());
    const auto items = m_element.Get(4, std::vector<int>());
    const auto labels = m_element.Get(5, std::vector<QString>());
    const auto shown = m_element.Get(13, std::vector<bool>());
    const bool controls = m_element.Get(14, false) || m_element.Get(15, false);
    m_rows->clear();
    if (items.size() == labels.size()) {
        for (std::size_t i = 0; i < items.size(); ++i) {
            // With buttons the label stands in the row widget; a text in the item would be painted
            // beneath it.
            auto* const item = new QListWidgetItem(controls ? QString() : labels[i], m_rows);
            item->setData(Qt::UserRole, items[i]);
            item->setToolTip(labels[i]);
            if (!controls) continue;
            // Rows past the end of the flags count as shown: with 3 items and 1 flag, just the
            // first can appear hidden.
            QWidget* const row = RowWidget(static_cast<int>(i), labels[i], i >= shown.size() || shown[i]);
            // The list doesn't size an item by the widget set on it, so the height is given here.
            item->setSizeHint(row->sizeHint());
            m_rows->setItemWidget(item, row);
        }
    }
    // The list is 2 to 8 rows high and scrolls beyond that. 12 rows of 30 pixels with a frame of 1
    // give 8 * 30 + 2 = 242. An empty list takes the row height from the font.
    constexpr int Least = 2, Most = 8;
    const int rows = std::clamp(m_rows->count(), Least, Most);
    const int height = m_rows->count() > 0 ? m_rows->sizeHintForRow(0) : fontMetrics().height() + 8;
    m_rows->setFixedHeight(rows * height + 2 * m_rows->frameWidth());
    OnParameterChanged();
}

QWidget* TToolList::RowWidget(int row, const QString& label, bool shown) {
    auto* const widget = new QWidget(m_rows);
    widget->setObjectName("toolListRowWidget");
    auto* const layout = new QHBoxLayout(widget);
    layout->setContentsMargins(2, 0, 2, 0);
    layout->setSpacing(4);
    const auto add = [&](const char* name, const QString& icon, const QString& hint, int method) {
        auto* const button = new TButton(widget);
        button->setObjectName(name);
        button->setFocusPolicy(Qt::NoFocus);
        button->createColorSchemeIcons(icon, hint, false, 26, 26, true);
        // The action may rebuild the rows, and with them this button.
        connect(
            button, &TButton::released, this,
            [this, row, method] {
                // Signals aren't blocked here, so if the row wasn't current, it is written to
                // place 1 before the action gets it.
                m_rows->setCurrentRow(row);
                m_element.Set(method, row);
            },
            Qt::QueuedConnection);
        layout->addWidget(button);
    };
    // Icon and hint tell what a click will do, so a shown row offers "Hide".
    if (m_element.Get(14, false))
        add("toolListVisibilityButton", m_element.Get(shown ? 16 : 17, QString()),
            shown ? QObject::tr("Hide") : QObject::tr("Show"), 19);
    auto* const text = new QLabel(label, widget);
    text->setObjectName("toolListItemLabel");
    // A press on the text passes through to what lies below, so the label doesn't keep the row
    // from being selected.
    text->setAttribute(Qt::WA_TransparentForMouseEvents);
    layout->addWidget(text, 1);
    if (m_element.Get(15, false)) add("toolListRemoveButton", m_element.Get(18, QString()), QObject::tr("Remove"), 20);
    return widget;
}

void TToolList::OnParameterChanged() {
    const QSignalBlocker quiet(m_rows);
    const int selected = m_element.Get(0, -1);
    // An index past the end clears the selection: with 3 rows, 3 becomes -1.
    m_rows->setCurrentRow(selected < m_rows->count() ? selected : -1);
}
