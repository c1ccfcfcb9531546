/*
 * Loads captions, choices and the selected index into a combo box and writes the user's pick back.
 * The reading methods block the box's signals, so what they load isn't written back.
 */
#include "VexelCAD/gui/params/TToolCombobox.h"

#include <QLabel>
#include <QVBoxLayout>

TToolCombobox::TToolCombobox(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QWidget(parent), ToolElement(params, methods, 11, 12), m_caption(new QLabel(this)), m_items(new QComboBox(this)) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_caption);
    layout->addWidget(m_items);
    m_items->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);

    OnParameterAllChanged();
    m_element.On(2, this, [this] { OnParameterChanged(); });
    m_element.On(10, this, [this] { OnParameterAllChanged(); });
    FollowVisible(this, 6, 7);
    FollowEnable(m_items, 8, 9);
    connect(m_items, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this](int index) { m_element.Set(1, index); });
}

void TToolCombobox::OnParameterAllChanged() {
    // The blocker inside OnParameterChanged restores the state it found, so signals stay off until
    // this one goes, too.
    const QSignalBlocker quiet(m_items);
    const auto caption = m_element.Get(3, QString());
    m_caption->setText(caption);
    m_caption->setVisible(!caption.isEmpty());
    const auto items = m_element.Get(4, std::vector<int>());
    const auto labels = m_element.Get(5, std::vector<QString>());
    m_items->clear();
    // Values and labels pair up by index; 3 values with 2 labels leave the box empty.
    if (items.size() == labels.size())
        for (std::size_t i = 0; i < items.size(); ++i) m_items->addItem(labels[i], items[i]);
    OnParameterChanged();
}

void TToolCombobox::OnParameterChanged() {
    const QSignalBlocker quiet(m_items);
    const int selected = m_element.Get(0, -1);
    // The selection is an index, not one of the values. With 3 items, -1 or 3 leaves the current
    // choice as it is.
    if (selected >= 0 && selected < m_items->count()) m_items->setCurrentIndex(selected);
}
