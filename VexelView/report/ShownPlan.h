#pragma once

#include <vector>

class TItem3DCollection;
class TMainForm;
class TPin;

/// The plan as a report shows it: every implant and pin with its sleeve, without safety zones and tools. When this
/// goes, it looks as before.
class ShownPlan {
public:
    explicit ShownPlan(const TMainForm& form);
    ~ShownPlan();
    ShownPlan(const ShownPlan&) = delete;

    /// Takes items out of a picture, or back into it.
    static void Show(TPin& item, bool visible);

    /// Leaves out items that other pictures need out of the way, as long as this lives.
    class Without {
    public:
        template <class T>
        explicit Without(const std::vector<T*>& items) : m_items(items.begin(), items.end()) {
            for (TPin* const item : m_items) Show(*item, false);
        }
        ~Without() {
            for (TPin* const item : m_items) Show(*item, true);
        }

    private:
        std::vector<TPin*> m_items;
    };

private:
    struct Before {
        TPin* Item;
        bool Visible, Sleeve, Zone, Guide, Model;
    };
    TItem3DCollection& m_items;
    std::vector<Before> m_before;
};
