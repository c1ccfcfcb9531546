/*
 * Replaces a group of files by way of a hidden folder beside them. Begin finishes an earlier
 * switch of that name and makes the folder, the caller fills it, and Commit flushes it and renames
 * it from ".saving" to ".saved". That single rename decides: before it the folder is rubbish,
 * after it Recover can finish the work from the folder alone. Carry then keeps the old files in
 * ".replaced" and moves the new ones into place; if that fails, Commit tries to go back with
 * Revert. One mutex covers the guards and the switching.
 */
#include "foundation/files/FileSwitch.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <thread>

#include "platform/flush.h"

namespace fs = std::filesystem;

namespace {

// A prepared folder is worth nothing until it has the second name; from then on the switch is only carried out.
constexpr const char* kPrepared = ".saving";
constexpr const char* kCommitted = ".saved";
constexpr const char* kReplaced = ".replaced";
constexpr const char* kRemovals = ".removals";

// Readers on other threads wait until a switch is through.
std::mutex theMutex;
// Keyed by the form that Plain gives. The functions run with theMutex held, so one that calls
// Guard, Begin or Recover would lock it a second time on the same thread.
std::map<fs::path, std::function<bool()>> theGuards;

fs::path Plain(const fs::path& folder) {
    // The empty last part adds a closing separator. Without it the prefix test in MayWrite would
    // take "/data/ab" for something below "/data/a".
    return fs::absolute(folder / "").lexically_normal();
}

bool MayWrite(const fs::path& folder) {
    const fs::path path = Plain(folder);
    return std::all_of(theGuards.begin(), theGuards.end(), [&](const auto& guard) {
        return path.native().rfind(guard.first.native(), 0) != 0 || guard.second();
    });
}

fs::path Place(const fs::path& folder, const std::string& name, const char* state) {
    return folder / ("." + name + state);
}

bool Exists(const fs::path& path) {
    std::error_code error;
    // Looks at a link itself, so one whose target is gone still counts as existing and gets
    // replaced or removed.
    return fs::exists(fs::symlink_status(path, error));
}

bool Move(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

void RemoveAll(const fs::path& path) {
    std::error_code error;
    fs::remove_all(path, error);
}

/// Keeps what is about to be replaced. A file also stays where it is until the new one takes its name.
bool SetAside(const fs::path& file, const fs::path& kept) {
    if (!Exists(file)) return true;
    // An interrupted attempt may have left a link here, which would make the new one fail.
    RemoveAll(kept);
    std::error_code error;
    if (fs::is_regular_file(file, error)) {
        // With a second name for the old file, the later rename can replace it in one step.
        // Folders, and disks without hard links, take the Move below, which leaves the name
        // missing for a moment.
        fs::create_hard_link(file, kept, error);
        if (!error) return true;
    }
    return Move(file, kept);
}

struct Change {
    std::string name;
    bool isNew = true;
};

// What is still to be done, read from the folder alone. New files already moved out no longer
// appear, so a resumed Carry skips them.
std::vector<Change> Changes(const fs::path& committed) {
    std::vector<Change> changes;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(committed, error)) {
        const std::string name = entry.path().filename().string();
        if (name != kReplaced && name != kRemovals) changes.push_back({name});
    }
    std::sort(changes.begin(), changes.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    std::ifstream removals(committed / kRemovals);
    for (std::string name; std::getline(removals, name);) changes.push_back({name, false});
    return changes;
}

bool Apply(const Change& change, const fs::path& committed) {
    const fs::path target = committed.parent_path() / change.name, kept = committed / kReplaced / change.name;
    // A target that isn't there was moved away before an interruption or never existed; both count
    // as done.
    if (!change.isNew) return !Exists(target) || Move(target, kept);
    return SetAside(target, kept) && Move(committed / change.name, target);
}

/// Brings the old state of one change back.
bool Revert(const Change& change, const fs::path& committed) {
    const fs::path target = committed.parent_path() / change.name, kept = committed / kReplaced / change.name;
    // A new file missing from the folder had been put in place, so it goes back first and frees
    // the name for the old one.
    if (change.isNew && !Exists(committed / change.name) && !Move(target, committed / change.name)) return false;
    return !Exists(kept) || Move(kept, target);
}

bool Carry(const fs::path& committed) {
    std::error_code error;
    fs::create_directory(committed / kReplaced, error);
    const std::vector<Change> changes = Changes(committed);
    return !error &&
           std::all_of(changes.begin(), changes.end(), [&](const Change& change) { return Apply(change, committed); });
}

/// Makes the folder rubbish, also when removing it is interrupted. False: it still counts as committed.
bool Discard(const fs::path& committed) {
    // The moves should reach the disk before the folder loses its ".saved" name, or a power cut
    // could leave them undone with nothing to resume from.
    platform::Flush(committed.parent_path());
    fs::path rubbish = committed;
    rubbish.replace_extension(kPrepared);
    RemoveAll(rubbish);
    if (!Move(committed, rubbish)) return false;
    RemoveAll(rubbish);
    return true;
}

/// Carries it out and removes what is left of it.
bool Complete(const fs::path& committed) {
    if (!Carry(committed)) return false;
    if (!Discard(committed)) RemoveAll(committed);  // nothing new is in it any more
    return true;
}

bool FlushTree(const fs::path& folder) {
    std::error_code error;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder, error)) {
        if (!platform::Flush(entry.path())) return false;
    }
    return !error && platform::Flush(folder);
}

}  // namespace

void FileSwitch::Guard(const fs::path& folder, std::function<bool()> mayWrite) {
    const std::scoped_lock lock(theMutex);
    if (mayWrite)
        theGuards[Plain(folder)] = std::move(mayWrite);
    else
        theGuards.erase(Plain(folder));
}

Result<FileSwitch> FileSwitch::Begin(const fs::path& folder, const std::string& name) {
    {
        const std::scoped_lock lock(theMutex);
        if (!MayWrite(folder))
            return Fail(Failure::Kind::Io, "Another program works with these files now, or their disk is gone.");
    }
    // Outside the lock above, as Recover takes it itself and a std::mutex can't be locked twice by
    // one thread.
    if (const Status recovered = Recover(folder, name); !recovered) return tl::unexpected(recovered.error());
    const fs::path prepared = Place(folder, name, kPrepared);
    RemoveAll(prepared);
    std::error_code error;
    fs::create_directory(prepared, error);
    if (error) return Fail(Failure::Kind::Io, "Can't write into " + folder.string() + ": " + error.message());
    return FileSwitch(prepared);
}

FileSwitch::~FileSwitch() {
    if (!m_prepared.empty()) RemoveAll(m_prepared);
}

Status FileSwitch::Commit() {
    const fs::path folder = m_prepared.parent_path();
    const auto failed = [&] {
        return Fail(Failure::Kind::Io, "The files in " + folder.string() + " can't be replaced.");
    };
    {
        std::ofstream removals(m_prepared / kRemovals);
        for (const std::string& name : m_removed) removals << name << '\n';
        if (!removals.flush()) return failed();
    }
    std::error_code error;
    fs::create_directory(m_prepared / kReplaced, error);  // a full disk must show before the commit
    // Contents have to be on disk before the rename, else a crash could leave a committed folder
    // with incomplete files.
    if (error || !FlushTree(m_prepared)) return failed();

    const std::scoped_lock lock(theMutex);
    fs::path committed = m_prepared;
    committed.replace_extension(kCommitted);
    // Listed before anything moves, because Revert also needs the files that Carry has already
    // taken out.
    const std::vector<Change> changes = Changes(m_prepared);
    if (!Move(m_prepared, committed)) return failed();
    m_prepared.clear();
    platform::Flush(folder);
    if (Complete(committed)) return {};
    const bool isBack =
        std::all_of(changes.rbegin(), changes.rend(), [&](const Change& change) { return Revert(change, committed); });
    if (isBack && Discard(committed)) return failed();
    // Even the way back is barred. The new files are safe, and the next reader puts them in place.
    return {};
}

void FileSwitch::CleanUp(const fs::path& folder) {
    // Collected first, so that the walk doesn't run over entries that are being removed.
    std::vector<fs::path> left;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == kPrepared && entry->path().filename().native().front() == '.')
            left.push_back(entry->path());
    for (const fs::path& prepared : left) RemoveAll(prepared);
}

Status FileSwitch::Recover(const fs::path& folder, const std::string& name) {
    const fs::path committed = Place(folder, name, kCommitted);
    // 25 tries with a sleep of 20 ms each make about half a second. The mutex is free during the
    // sleep, so other threads can go on.
    constexpr int kPatience = 25;
    for (int tries = 0; tries < kPatience; ++tries) {
        {
            const std::scoped_lock lock(theMutex);
            if (!Exists(committed)) return {};
            if (MayWrite(folder)) {
                if (Complete(committed)) return {};
                return Fail(Failure::Kind::Io, "An interrupted save in " + folder.string() + " can't be completed.");
            }
        }
        // The program that works there replaces its files within moments.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return Fail(Failure::Kind::Io, "Another program hasn't finished its save in " + folder.string() + ".");
}

Status FileSwitch::RecoverAll(const fs::path& folder) {
    // Names first, since Recover renames and removes within the folder. ".doc.saved" has the stem
    // ".doc" and gives "doc".
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (IsCommitted(entry->path())) names.push_back(entry->path().stem().string().substr(1));
    for (const std::string& name : names)
        if (Status recovered = Recover(folder, name); !recovered) return recovered;
    return {};
}

bool FileSwitch::IsCommitted(const fs::path& path) {
    return path.extension() == kCommitted && path.filename().native().front() == '.';
}
