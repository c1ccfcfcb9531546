/*
 * Shows the free-form tools as buttons and turns clicks and keys into tool changes of the input
 * mode. One table gives each of them a tool number for meshes and another for volumes; Translate
 * chooses between them, and the offer, the stepping and the enabling of buttons all rest on it.
 * The input mode calls back through lambdas when tools are offered or withdrawn, when the
 * parameters are to be made in another way, and when a tool has changed. SetTool goes out to the
 * input mode, OnToolChanged comes back from it, and both end in ShowCurrent, which keeps
 * m_current, buttons and panel together.
 */
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QVBoxLayout>
#include <algorithm>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/ShortcutKeys.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TButton.h"

namespace {

using Palette = TFreeformToolsPalette;

struct Entry {
    Palette::Tool tool;
    Palette::Row row;
    const char* name;
    const char* icon;
    int mesh, volume;  ///< the numbers of the tools behind it; 0: there is none
};
// This order is that of the icons and of the arrow keys, not that of the enum. The entries of a
// row stand together, in the order in which the constructor stacks the rows, so that the keys go
// on as the eye does.
constexpr Entry Entries[]{
    {Palette::Add, Palette::Always, QT_TR_NOOP("Add"), "ik_add", 11, 28},
    {Palette::Remove, Palette::Always, QT_TR_NOOP("Remove"), "ik_remove", 12, 29},
    {Palette::Smooth, Palette::Always, QT_TR_NOOP("Smooth"), "ik_smooth", 8, 27},
    {Palette::Fill, Palette::Always, QT_TR_NOOP("Fill"), "ik_fill", 10, 30},
    {Palette::Scrape, Palette::Always, QT_TR_NOOP("Scrape"), "ik_scrape", 13, 34},
    {Palette::LocalDeformation, Palette::Always, QT_TR_NOOP("Local deformation"), "ik_local_deformation", 14, 31},
    {Palette::CuspsDeformation, Palette::Always, QT_TR_NOOP("Cusps Deformation"), "ik_cusps_deformation", 197, 0},
    {Palette::Paint, Palette::InSlices, QT_TR_NOOP("Paint"), "ik_paint", 0, 88},
    {Palette::Erase, Palette::InSlices, QT_TR_NOOP("Erase"), "ik_erase", 0, 89},
    {Palette::Brush, Palette::InSlices, QT_TR_NOOP("Brush"), "ik_brush", 0, 106},
    {Palette::Lasso, Palette::InSlices, QT_TR_NOOP("Lasso"), "ik_selectByLasso", 0, 183},
    {Palette::CutByArea, Palette::Cuts, QT_TR_NOOP("Cut By Area"), "ik_cutByArea", 16, 0},
};

// The setting holds a place in ShortcutKeys and not a key code. A place outside the table, such as
// -1, matches no key.
bool IsKey(const QKeyEvent& event, const char* action, int usual) {
    const int code = ReadIntegerSetting("Shortcuts", action, usual);
    return code >= 0 && code < static_cast<int>(std::size(ShortcutKeys)) && event.key() == ShortcutKeys[code];
}

bool IsOffered(Palette::Tool tool) {
    return tool != Palette::CuspsDeformation || ReadIntegerSetting("Custom", "RIDGE_DEFORMATION_TOOLS_ON", 0) == 1;
}

}  // namespace

TFreeformToolsPalette::TFreeformToolsPalette(QWidget* controls, QWidget* parent)
    : QWidget(parent), m_controls(controls) {
    setObjectName("TFreeformToolsPalette");
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(9);
    for (const Row row : {Always, InSlices, Cuts}) {
        m_rows[row] = new QWidget(this);
        auto* const line = new QHBoxLayout(m_rows[row]);
        line->setContentsMargins(0, 0, 0, 0);
        line->setAlignment(Qt::AlignLeft);
        column->addWidget(m_rows[row]);
    }
    for (const Entry& entry : Entries) {
        auto* const button = new TButton(m_rows[entry.row]);
        button->setObjectName(entry.icon);
        button->createColorSchemeIcons(entry.icon, tr(entry.name), true, 32, 32, false);
        // m_current is read at the time of the click, while the button's own tool is copied into
        // the lambda, as `entry` is gone by then.
        connect(button, &QAbstractButton::clicked, this,
                [this, tool = entry.tool] { SetTool(tool == m_current ? None : tool); });
        m_rows[entry.row]->layout()->addWidget(button);
        m_buttons[entry.tool] = button;
    }
    // The layout makes the palette the parent of the panel, which is then deleted along with it.
    if (m_controls) column->addWidget(m_controls);

    const auto& input = xDocument::GetInputMode();
    input->RegisterLambda(
        this, [this](TToolLayer layer, bool volume, TFreeformTools tools, const xInputMode::MakeParameters& make) {
            m_layer = layer;
            m_volume = volume;
            m_optional = static_cast<int>(tools);
            m_makeParameters = make;
            // Comes last, since it reads the volume flag and the rows that were just stored.
            Offer(true);
        });
    // The running tool keeps what it was given; the new maker serves from the next SetTool on.
    input->RegisterLambda(
        this, [this](const xInputMode::MakeParameters& make) { m_makeParameters = make; }, true);
    // A tool that has no button lit here was not the palette's, and goes on.
    input->RegisterLambda(this, [this](TToolLayer) {
        Offer(false);
        if (m_current != None) SetTool(None);
    });
    input->RegisterLambda(
        this, [this](TTool tool, TTool, TToolLayer layer, xInputMode::TToolEndChange) { OnToolChanged(tool, layer); });
    // Hidden until the input mode offers something.
    Offer(false);
    // A filter on the application sees the events of every view, including those made later, so
    // views needn't know the palette.
    QCoreApplication::instance()->installEventFilter(this);
}

TFreeformToolsPalette::~TFreeformToolsPalette() {
    xInfoOverlayCAD::MakeWay(false);
    // The lambdas hold `this` and must not outlive it. The input mode may be gone by now. Qt takes
    // the event filter away by itself.
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
}

bool TFreeformToolsPalette::eventFilter(QObject* receiver, QEvent* event) {
    // Arrow keys keep their meaning in other widgets, and in views while no tool of the palette is
    // on.
    if (event->type() != QEvent::KeyPress || m_current == None || !qobject_cast<xViewWidget*>(receiver)) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    // Places in ShortcutKeys, used unless the settings name others.
    constexpr int Left = 6, Right = 7;
    // 1 goes on and -1 back. If the settings give both the same key, the two cancel out and
    // nothing happens.
    const int way = IsKey(key, "NextFreeformTool", Right) - IsKey(key, "PreviousFreeformTool", Left);
    // A key held down makes one step. The keypad flag is masked out because Qt sets it for the
    // arrow keys on macOS.
    if (way == 0 || key.isAutoRepeat() || (key.modifiers() & ~Qt::KeypadModifier)) return false;
    Step(way);
    return true;
}

/// After the last one comes the first.
void TFreeformToolsPalette::Step(int way) {
    const std::vector<Tool> offered = GetOffered();
    const auto current = std::ranges::find(offered, m_current);
    if (offered.size() < 2 || current == offered.end()) return;
    // The size is added so that a step back from the first doesn't fall below zero: with 6 tools,
    // 0 + 6 - 1 = 5 is the last, and 5 + 6 + 1 = 12 leads back to 0.
    const std::size_t place = current - offered.begin() + offered.size() + way;
    SetTool(offered[place % offered.size()]);
}

// Gives None for a tool that has no counterpart for this kind of data, that the settings leave
// out, or that nobody has registered.
TTool TFreeformToolsPalette::Translate(Tool tool) const {
    for (const Entry& entry : Entries)
        if (const TTool kind{m_volume ? entry.volume : entry.mesh};
            entry.tool == tool && IsOffered(tool) && std::ranges::count(xInputMode::GetRegisteredTools(), kind))
            return kind;
    return TTool::None;
}

std::vector<TFreeformToolsPalette::Tool> TFreeformToolsPalette::GetOffered() const {
    std::vector<Tool> tools;
    // The row Always is 0 and so passes with any m_optional; 1 adds the tools for slices, 2 the
    // cuts, 3 both.
    for (const Entry& entry : Entries)
        if ((entry.row & m_optional) == entry.row && Translate(entry.tool) != TTool::None) tools.push_back(entry.tool);
    return tools;
}

std::vector<TTool> TFreeformToolsPalette::GetEnabledTools() const {
    std::vector<TTool> tools;
    for (const Tool tool : GetOffered()) tools.push_back(Translate(tool));
    return tools;
}

void TFreeformToolsPalette::Offer(bool enabled) {
    for (const auto& [row, widget] : m_rows) widget->setVisible((row & m_optional) == row);
    for (const auto& [tool, button] : m_buttons) {
        // A tool that can't work here stays in sight but greyed out; one that the settings leave
        // out disappears.
        button->setEnabled(enabled && Translate(tool) != TTool::None);
        button->setVisible(IsOffered(tool));
    }
    setVisible(enabled);
}

// Shows and does not switch, so that OnToolChanged can call it without setting off another change.
void TFreeformToolsPalette::ShowCurrent(Tool tool) {
    m_current = tool;
    xInfoOverlayCAD::MakeWay(tool != None);
    for (const auto& [each, button] : m_buttons) button->setChecked(each == tool);
    if (m_controls) m_controls->setVisible(tool != None);
}

void TFreeformToolsPalette::SetTool(Tool tool) {
    ShowCurrent(tool);
    // There may be no maker, as before the first offer; the tool then starts with an empty object.
    auto parameters = m_makeParameters ? m_makeParameters() : std::make_unique<xObject>();
    // None has no entry in the table, so Translate gives TTool::None, which ends the running tool.
    xDocument::GetInputMode()->SetTool(Translate(tool), std::move(parameters), m_layer);
}

void TFreeformToolsPalette::OnToolChanged(TTool tool, TToolLayer layer) {
    // What goes on in other layers doesn't concern the palette.
    if (layer != m_layer) return;
    for (const Entry& entry : Entries)
        // Others may have the same tool in a place of their own.
        if (tool != TTool::None && (entry.row & m_optional) == entry.row && Translate(entry.tool) == tool)
            return ShowCurrent(entry.tool);
    // A tool without a button here, or none at all, puts out the lit one.
    ShowCurrent(None);
}
