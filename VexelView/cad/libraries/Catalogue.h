#pragma once

#include <QImage>
#include <QStringList>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class QWidget;
class xPolyData;

/// A library of parts as the dialog sees it in which the user looks around and chooses. Entries go by their place in
/// the list that was read last.
class Catalogue {
public:
    /// One of several pictures beside each other.
    struct View {
        QString title{};
        double tilt = 10;      ///< degrees above the horizon from which it is seen first
        bool isApart = false;  ///< turns by itself; the others turn together
        bool isLying = false;  ///< what stands upright lies on its side
        double zoom = 1;
    };
    struct Texts {
        QString title;
        QStringList columns;  ///< from general to special; the last one has a row for each entry
        QString empty;        ///< what to do when there are no entries
        QString add;          ///< names the button that extends the library; empty: there is none
        QStringList sizes{};  ///< by which the user can narrow the entries down, such as "Diameter"
        std::vector<View> views{{}};
        bool beginsWithFirst = false;  ///< whether one is selected before the user has chosen any
    };
    struct Body {
        std::shared_ptr<xPolyData> mesh;
        xColor color;
        QString name{};  ///< with one, the user can hide it or let what lies behind shine through
        double opacity = 1;
        std::size_t view = 0;
        bool isColored = false;          ///< by the colours of its points
        std::optional<double> lowest{};  ///< height from which on it is shown
        QString label{};                 ///< written over its middle
    };
    /// What an entry is chosen for, when it is done for several at once.
    struct Place {
        QString title;
        QStringList first;    ///< texts of the entry to begin with, or as many of them as there are
        bool isDone = false;  ///< the user needn't look at it again
    };

    virtual ~Catalogue() = default;
    virtual Texts GetTexts() const = 0;
    /// A text of each entry for each column. Runs on a worker.
    virtual Result<std::vector<QStringList>> Read(Job& job) = 0;
    virtual Result<std::vector<Body>> GetBodies(std::size_t entry) = 0;
    virtual QString GetDetails(std::size_t) const { return {}; }
    /// A text for each of the sizes, empty where the entry doesn't tell it.
    virtual QStringList GetSizes(std::size_t) const { return {}; }
    /// From now on bodies are shown for this place.
    virtual void SetPlace(std::size_t) {}
    /// By which the user sets the entry; null when there is nothing to be set. `changed`: its bodies are different now.
    virtual QWidget* MakeControls(std::size_t, const std::function<void()>& changed) {
        (void)changed;
        return nullptr;
    }
    /// A drawing that is shown beside the bodies.
    virtual QImage GetThumbnail(std::size_t) { return {}; }

    /// Asks for what shall be added. Returns the texts to select then, empty to stay with the selected ones, or none
    /// when nothing came of it.
    virtual std::optional<QStringList> Add(QWidget*) { return {}; }
    /// Whether there can be entries of the user's own, which can be renamed and removed; and whether this is one.
    virtual bool HasOwn() const { return false; }
    virtual bool IsOwn(std::size_t) const { return HasOwn(); }
    /// After BadInput another name is asked for.
    virtual Status Rename(std::size_t, const QString&) { return {}; }
    virtual Status Remove(std::size_t) { return {}; }

    /// What else the user can do here, with a button each.
    struct Action {
        const char* name;
        QString text;
        /// Both return what Add does.
        std::function<std::optional<QStringList>(QWidget* parent)> act;
        std::function<std::optional<QStringList>(std::size_t entry, QWidget* parent)> actOnOne = {};
        bool onlyOwn = false;
    };
    virtual std::vector<Action> GetActions() { return {}; }
};
