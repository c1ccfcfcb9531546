/*
 * Adapts the prefabricated parts of one sort to the general catalogue window. Read fills
 * `m_parts`, and an entry number of the window is an index into it, so the methods that take an
 * entry need a Read that succeeded before. ChoosePart runs the window on a catalogue that lives
 * just as long as the call, and returns a copy of the chosen part.
 */
#include "VexelView/cad/libraries/PartCatalogue.h"

#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TAddConnectorToLibraryWidget.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"

namespace {

class PartCatalogue : public Catalogue {
public:
    // Only a reference to the sort is kept, so it has to outlive the catalogue.
    explicit PartCatalogue(const parts::Sort& sort) : m_sort(sort) {}

    Texts GetTexts() const override {
        Texts texts{.title = QObject::tr(m_sort.title),
                    .columns = {},
                    .empty = QObject::tr("Library is empty."),
                    .add = m_sort.own ? QObject::tr("Add Connector") : QString()};
        // Compares addresses, so this holds for that very object and not for a copy of it.
        texts.beginsWithFirst = &m_sort == &parts::Connectors;
        for (const QString& level : m_sort.levels) texts.columns << QObject::tr(qPrintable(level));
        // The window reads a text for each column from every entry, so `Part::names` needs at
        // least as many texts as there are columns here.
        if (HasChoice()) texts.columns << QObject::tr("Secondary");
        return texts;
    }
    // The parts are replaced only when the search succeeds. Their order is that of the returned
    // entries, which keeps both numberings equal.
    Result<std::vector<QStringList>> Read(Job& job) override {
        return parts::Find(m_sort, job).map([&](std::vector<parts::Part> found) {
            m_parts = std::move(found);
            std::vector<QStringList> entries;
            for (const parts::Part& part : m_parts) entries.push_back(part.names);
            return entries;
        });
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        return parts::Load(m_parts[entry]).map([](const std::vector<parts::Body>& loaded) {
            std::vector<Body> bodies;
            for (const parts::Body& body : loaded)
                bodies.push_back({body.mesh, xColor::Palette(body.role->type), {}, body.role->opacity});
            return bodies;
        });
    }
    // The files are chosen first; then the name is asked for until the library takes it. `added`
    // is filled only by a successful parts::Add, so if it is still empty, the user gave up or
    // saving failed.
    std::optional<QStringList> Add(QWidget* parent) override {
        TAddConnectorToLibraryWidget dialog(parent);
        if (dialog.exec() != QDialog::Accepted) return {};
        QStringList added;
        KeepNamed("connector", parent, [&](const QString& name) -> Status {
            return parts::Add(m_sort, name, dialog.GetFiles(), dialog.GetScaling()).map([&](const parts::Part& part) {
                added = part.names;
            });
        });
        return added.isEmpty() ? std::nullopt : std::optional(added);
    }
    bool HasOwn() const override { return m_sort.own; }
    bool IsOwn(std::size_t entry) const override { return m_parts[entry].own; }
    Status Rename(std::size_t entry, const QString& name) override {
        return parts::Rename(m_sort, m_parts[entry], name);
    }
    Status Remove(std::size_t entry) override { return parts::Remove(m_parts[entry]); }

    const parts::Part& Get(std::size_t entry) const { return m_parts[entry]; }

private:
    bool HasChoice() const {
        return std::any_of(m_sort.roles.begin(), m_sort.roles.end(),
                           [](const parts::Role& role) { return role.use == parts::Role::Use::Choice; });
    }

    const parts::Sort& m_sort;
    std::vector<parts::Part> m_parts;
};

}  // namespace

std::optional<parts::Part> ChoosePart(const parts::Sort& sort, const QStringList& first, const QString& hint,
                                      QWidget* parent) {
    PartCatalogue catalogue(sort);
    // The catalogue is declared before the window because the window holds a reference to it.
    const auto chosen = TCatalogueWidget(catalogue, parent).Choose(first, hint);
    return chosen ? std::optional(catalogue.Get(*chosen)) : std::nullopt;
}
