#pragma once

#include <cstring>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/presets/PreSetDatabase.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xPreSetParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Library, QObject::tr("Library"), {}, {}, 0, 0)
    PARAM_BUTTON(Add, QObject::tr("Add Current Parameters"), 1)
    PARAM_BUTTON(Save, QObject::tr("Save Current Parameters"), 2)
    PARAM_BUTTON(Delete, QObject::tr("Delete Current Parameters"), 3)

public:
    /// Lists the names, with "None" as the last one.
    void Show(std::vector<QString> names, std::size_t selected);
    void EnableFor(bool chosen) {
        SetSaveEnable(chosen);
        SetDeleteEnable(chosen);
    }
};

/// Asks for a name that isn't taken yet. Empty when the user would rather not.
QString AskPreSetName(const std::function<bool(const QString&)>& exists);
/// Tells that a file can't be written.
void TellUnsavedPreSets();

/// What the user keeps by name of the values in a panel, for records as PreSetDatabase knows them. The panel shows
/// `Params` below its own elements.
template <class Record>
class PreSetLibrary : public qv::enable_dispatch_t {
public:
    /// `now` tells the values in the panel, `apply` puts others there. `file`: its name, when that isn't the element's in
    /// small letters.
    PreSetLibrary(const QString& element, std::function<Record()> now, std::function<void(const Record&)> apply,
                  const QString& file = {})
        : m_preSets(xDocument::GetInstance()->GetRoot(), file.isEmpty() ? element.toLower() : file, element),
          m_now(std::move(now)),
          m_apply(std::move(apply)) {
        m_preSets.Load();
        Params.Library.ChangedCallback = [this](int, int) {
            dispatch([this] {
                const Record* const chosen = Chosen();
                Params.EnableFor(chosen);
                if (chosen) m_apply(*chosen);
            });
        };
        const auto on = [this](params::Button& button, const std::function<void()>& act) {
            button.InvokeCallback = [this, act] { dispatch(act); };
        };
        on(Params.Add, [this] {
            Record added = m_now();
            added.Name = AskPreSetName([this](const QString& name) { return m_preSets.Exists(name); });
            if (!added.Name.isEmpty() && m_preSets.Add(added)) Keep();
        });
        on(Params.Save, [this] {
            if (!Chosen()) return;
            Record changed = m_now();
            changed.Name = Chosen()->Name;
            m_preSets.Update(m_ids[Params.Library.Selected], changed);
            Keep();
        });
        on(Params.Delete, [this] {
            if (!Chosen()) return;
            m_preSets.Remove(m_ids[Params.Library.Selected]);
            Keep();
        });
        Show();
    }

    /// Selects the one that has the panel's values, after these became those of something else. Values that the user
    /// changes leave the choice as it is, so that they can be saved under its name.
    void Show() {
        m_ids = m_preSets.GetIds();
        const Record now = m_now();
        std::vector<QString> names;
        std::size_t selected = m_ids.size();
        for (std::size_t i = 0; i < m_ids.size(); ++i) {
            const Record& known = *m_preSets.Find(m_ids[i]);
            names.push_back(known.Name);
            if (selected == m_ids.size() && IsSame(known, now)) selected = i;
        }
        Params.Show(std::move(names), selected);
        Params.EnableFor(Chosen());
    }

    xPreSetParams Params;

private:
    static bool IsSame(const Record& a, const Record& b) {
        bool same = true;
        Record::Fields([&](const char* name, auto member) {
            same = same && (std::strcmp(name, "Name") == 0 || a.*member == b.*member);
        });
        return same;
    }
    const Record* Chosen() const {
        const auto place = static_cast<std::size_t>(Params.Library.Selected);
        return place < m_ids.size() ? m_preSets.Find(m_ids[place]) : nullptr;
    }
    void Keep() {
        if (!m_preSets.Save()) TellUnsavedPreSets();
        Show();
    }

    PreSetDatabase<Record> m_preSets;
    const std::function<Record()> m_now;
    const std::function<void(const Record&)> m_apply;
    std::vector<typename PreSetDatabase<Record>::Id> m_ids;  ///< as the list has them
};
