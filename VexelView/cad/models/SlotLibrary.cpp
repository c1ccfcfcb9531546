/*
 * Keeps gingiva slots by name and lets the user pick one in a catalogue window. A slot is stored
 * as text and numbers in a preset database, and is unpacked again when it is previewed or chosen.
 * The catalogue lists the shelf's ready slots first and the user's own after them, and entry
 * numbers count through both. Only own entries can be renamed or removed, and each such change is
 * written to the file at once.
 */
#include "VexelView/cad/models/SlotLibrary.h"

#include "VexelCAD/io/presets/PreSetDatabase.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"

using Slot = xGingivaSlotsWidget::Slot;

namespace {

struct SavedSlot {
    QString Name, Points;  ///< three numbers for each
    float Height = 0;
    QString Below;  ///< the same for the moves of its bottom

    const QString& GetName() const { return Name; }
    // Pairs each member with the name it is stored under.
    static void Fields(auto&& field) {
        field("Name", &SavedSlot::Name);
        field("Points", &SavedSlot::Points);
        field("Height", &SavedSlot::Height);
        field("Below", &SavedSlot::Below);
    }
};

// Takes the numbers in threes and drops an incomplete rest: "1 2 3 4 5" gives the single point (1,
// 2, 3). Empty text gives no points, and a word that is no number counts as 0.
std::vector<ml::vec3f> Unpack(const QString& text) {
    std::vector<ml::vec3f> points;
    const QStringList numbers = text.split(' ', Qt::SkipEmptyParts);
    for (int i = 0; i + 2 < numbers.size(); i += 3)
        points.emplace_back(numbers[i].toFloat(), numbers[i + 1].toFloat(), numbers[i + 2].toFloat());
    return points;
}

// Writes x, y and z of each point with a space after every number, so (1, 2.5, 0) becomes "1 2.5 0
// ". Unpack skips the empty piece at the end. QString::number keeps six significant digits, so
// 12.34567 is stored as 12.3457.
QString Pack(const std::vector<ml::vec3f>& points) {
    QString text;
    for (const ml::vec3f& p : points)
        for (const float value : {p.x, p.y, p.z}) text += QString::number(value) + ' ';
    return text;
}

Slot Unpack(const SavedSlot& saved) {
    Slot slot;
    slot.height = saved.Height;
    slot.seeds = Unpack(saved.Points);
    slot.below = Unpack(saved.Below);
    return slot;
}

class SlotCatalogue : public Catalogue {
public:
    explicit SlotCatalogue(const slotlibrary::Shelf& shelf)
        : m_ready(shelf.ready), m_slots(xDocument::GetInstance()->GetRoot(), shelf.file, shelf.element) {
        m_slots.Load();
        // Filled here already, so that IsEmpty and Get work before the window has called Read.
        m_ids = m_slots.GetIds();
    }
    bool IsEmpty() const { return m_ids.empty() && m_ready.empty(); }
    // With two ready slots, entry 1 is the second of them and entry 3 is the user's second,
    // m_ids[1].
    Slot Get(std::size_t entry) const {
        return IsOwn(entry) ? Unpack(*m_slots.Find(IdOf(entry))) : m_ready[entry].second;
    }
    Status Add(SavedSlot slot) {
        if (slot.Name.isEmpty()) return Refuse(QT_TR_NOOP("Invalid name!"));
        // The database knows nothing of the ready slots, so their names are checked apart.
        if (IsReady(slot.Name) || !m_slots.Add(slot)) return Refuse(QT_TR_NOOP("Slot already exists in the library."));
        return Keep();
    }

    Texts GetTexts() const override {
        return {QObject::tr("Slot Library"), {QObject::tr("Select Slot")}, QObject::tr("Slot library is empty."), {}};
    }
    Result<std::vector<QStringList>> Read(Job&) override {
        // Own entries are found by their position in m_ids, so it is renewed together with the
        // names. After a removal the later entries move up by one.
        m_ids = m_slots.GetIds();
        std::vector<QStringList> names;
        for (const auto& [name, slot] : m_ready) names.push_back({name});
        for (const auto id : m_ids) names.push_back({m_slots.Find(id)->Name});
        return names;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        const Slot slot = Get(entry);
        // The preview is built along z. The cut below runs only if the body could be made;
        // otherwise the failure is passed on.
        return MakeGingivaSlot(slot.seeds, {0, 0, 1}, slot.height, 0, {}, slot.below).map([](xPolyDataPtr&& body) {
            constexpr float Above = 1;  // as a cutter it is higher
            // Points higher than 1 are pressed down to it: 3.2 becomes 1, while -2 stays.
            for (ml::vec3f& p : body->Points()) p.z = std::min(p.z, Above);
            return std::vector<Body>{{std::shared_ptr<xPolyData>(std::move(body)), xColor(1, 0.45f, 0.45f)}};
        });
    }
    bool HasOwn() const override { return true; }
    bool IsOwn(std::size_t entry) const override { return entry >= m_ready.size(); }
    Status Rename(std::size_t entry, const QString& name) override {
        // Changes a copy, so the stored slot keeps its name until Update accepts the new one.
        SavedSlot slot = *m_slots.Find(IdOf(entry));
        slot.Name = name;
        if (name.isEmpty()) return Refuse(QT_TR_NOOP("Invalid name!"));
        if (IsReady(name) || m_slots.Exists(name) || !m_slots.Update(IdOf(entry), slot))
            return Refuse(QT_TR_NOOP("Saved object with the given name already exists!"));
        return Keep();
    }
    Status Remove(std::size_t entry) override {
        m_slots.Remove(IdOf(entry));
        return Keep();
    }

private:
    // For own entries only. The subtraction is unsigned and would wrap round for a ready one.
    PreSetDatabase<SavedSlot>::Id IdOf(std::size_t entry) const { return m_ids[entry - m_ready.size()]; }
    bool IsReady(const QString& name) const {
        return std::ranges::any_of(m_ready, [&](const auto& slot) { return slot.first == name; });
    }
    // Takes the text untranslated, as marked by QT_TR_NOOP, and translates it here.
    static Status Refuse(const char* why) { return Fail(Failure::Kind::BadInput, QObject::tr(why).toStdString()); }
    Status Keep() {
        if (m_slots.Save()) return {};
        return Fail(Failure::Kind::Io, QObject::tr("The slot library can't be written.").toStdString());
    }

    const std::vector<std::pair<QString, Slot>> m_ready;  ///< before the user's own
    PreSetDatabase<SavedSlot> m_slots;
    std::vector<PreSetDatabase<SavedSlot>::Id> m_ids;  ///< as the list has them
};

}  // namespace

std::optional<Slot> slotlibrary::Choose(QWidget* parent, const Shelf& shelf) {
    SlotCatalogue catalogue(shelf);
    if (catalogue.IsEmpty()) {
        xError::ShowError(QObject::tr("Slot library is empty."), QObject::tr("Slot Library Error"));
        return {};
    }
    const auto chosen = TCatalogueWidget(catalogue, parent).Choose();
    // The catalogue is asked after the window has closed, so it still has the ids of the list from
    // which the number was chosen.
    return chosen ? std::optional(catalogue.Get(*chosen)) : std::nullopt;
}

void slotlibrary::Save(const Slot& slot, QWidget* parent, const Shelf& shelf) {
    SlotCatalogue catalogue(shelf);
    // The name stays empty until KeepNamed supplies one; Add would refuse it as it is.
    SavedSlot saved{{}, Pack(slot.seeds), slot.height, Pack(slot.below)};
    KeepNamed({}, parent, [&](const QString& name) {
        saved.Name = name;
        return catalogue.Add(saved);
    });
}
