/*
 * Turns a concrete type of design into a table of functions that work on plain `Design`
 * references, so that the engine can compare, swap, store and load values without knowing the
 * type. `DesignKind::Of` builds the table once for each type by walking through the type's
 * `Fields`. Values in maps by tooth also get functions for a single tooth. The overloads in
 * `DesignStorage` choose the stored form by the value's type. The functions cast down unchecked,
 * so a design must only be given to the kind of its own type.
 */
#pragma once

#include <QDomDocument>
#include <vector>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/reconstructions/engine/Design.h"

/// How the values of designs lie in projects. Reading leaves a value as it was when the element is damaged.
namespace DesignStorage {

void Write(QDomDocument& document, QDomElement& parent, const char* name, const std::map<int, Tooth>& teeth);
void Read(const QDomElement& element, std::map<int, Tooth>& teeth);

inline void Write(QDomDocument& document, QDomElement& parent, const char* name, const QString& text) {
    xSerializeLibrary::WriteString(document, parent, name, text);
}
inline void Read(const QDomElement& element, QString& text) {
    xSerializeLibrary::ReadString(element, text);
}

/// Types that know how they lie there.
template <class T>
concept KnowsItsForm = requires(T value, QDomDocument document, QDomElement element) {
    // Without a project. Types that need one, such as `Articulation`, don't match here; `Make`
    // calls their own `Write` and `Read` directly.
    value.Write(document, element, "");
    value.Read(element);
};
template <KnowsItsForm T>
void Write(QDomDocument& document, QDomElement& parent, const char* name, const T& value) {
    value.Write(document, parent, name);
}
template <KnowsItsForm T>
void Read(const QDomElement& element, T& value) {
    value.Read(element);
}

/// Numbers, flags, enumerations; and vectors of the geometry library, as their numbers.
template <class T>
requires(std::is_trivially_copyable_v<T> && !KnowsItsForm<T>) void Write(QDomDocument& document, QDomElement& parent,
                                                                         const char* name, const T& value) {
    // A type with `data()` is stored as its elements: a `vec3d` has 24 bytes of 8 each, so 3
    // numbers. Anything else becomes an array of one.
    if constexpr (requires { value.data(); })
        xSerializeLibrary::WriteArray(document, parent, name, value.data(), sizeof(T) / sizeof(*value.data()));
    else
        xSerializeLibrary::WriteArray(document, parent, name, &value, 1);
}
template <class T>
requires(std::is_trivially_copyable_v<T> && !KnowsItsForm<T>) void Read(const QDomElement& element, T& value) {
    xSerializeLibrary::ReadArray(element, &value);
}

template <class T>
void Write(QDomDocument& document, QDomElement& parent, const char* name, const std::vector<T>& values) {
    xSerializeLibrary::WriteArray(document, parent, name, values.data(), static_cast<int>(values.size()));
}
template <class T>
void Read(const QDomElement& element, std::vector<T>& values) {
    xSerializeLibrary::ReadArray(element, values);
}

}  // namespace DesignStorage

/// What the engine has to know of a type of design.
struct DesignKind {
    // One entry of `Fields`. The three functions for teeth are either all set or all null.
    struct Field {
        // Only the pointer is kept, so `Fields` has to pass literals or other strings that last as
        // long as the kind.
        const char* name;
        std::function<bool(const Design&, const Design&)> equal;
        // Swaps the value between the two, so nothing is lost and a second call undoes the first.
        std::function<void(Design&, Design&)> exchange;
        std::function<void(const Design&, QDomDocument&, QDomElement& parent, xSaveProject*)> write;
        std::function<void(Design&, const QDomElement&, xLoadProject*)> read;
        /// Of values that each tooth has of its own; null for others.
        std::function<std::vector<int>(const Design&)> teeth;
        // Also true if neither design has the tooth.
        std::function<bool(const Design&, const Design&, int tooth)> equalFor;
        // If `from` lacks the tooth, `to` loses it as well.
        std::function<void(Design& to, const Design& from, int tooth)> takeFor;
    };
    // The source must be of the kind's own type.
    std::function<std::shared_ptr<Design>(const Design* source)> make;  ///< null: a new one
    std::vector<Field> fields;
    /// How the user calls the place of a tooth's part; null: by the tooth. Designs may have `QString PlaceOf(part)`.
    std::function<QString(const Design&, const Part&)> place;
    /// What a new object is called; null, or an empty one: by its role and place. Designs may have `QString
    /// NameOf(part)`.
    std::function<QString(const Design&, const Part&)> name;

    template <class D>
    static const DesignKind& Of() {
        // Made at the first call and kept until the program ends, so callers may hold on to the
        // reference.
        static const DesignKind kind = Make<D>();
        return kind;
    }

private:
    // Chosen for values that aren't maps by tooth, and does nothing. The constrained overload
    // below wins for maps with int keys: `Design::teeth` fits, while `jaw`, an int, has no
    // `mapped_type` and ends up here.
    template <class D, class T>
    static void AddTeeth(Field&, T D::*, const auto&) {}
    template <class D, class T>
    requires std::same_as < std::pair<const int, typename T::mapped_type>,
    typename T::value_type > static void AddTeeth(Field& field, T D::*value, const auto& own) {
        // The lambdas capture `value` and `own` by copy, as they outlive this call.
        field.teeth = [=](const Design& design) {
            std::vector<int> teeth;
            for (const auto& [tooth, one] : own(design).*value) teeth.push_back(tooth);
            return teeth;
        };
        field.equalFor = [=](const Design& a, const Design& b, int tooth) {
            const auto one = (own(a).*value).find(tooth), other = (own(b).*value).find(tooth);
            const bool has = one != (own(a).*value).end(), hasOther = other != (own(b).*value).end();
            // The order of the tests matters: the teeth are compared only when both were found, so
            // no end iterator is read. A tooth 36 in just one of the designs makes them unequal.
            return has == hasOther && (!has || one->second == other->second);
        };
        field.takeFor = [=](Design& to, const Design& from, int tooth) {
            const auto one = (own(from).*value).find(tooth);
            if (one == (own(from).*value).end())
                (own(to).*value).erase(tooth);
            else
                (own(to).*value).insert_or_assign(tooth, one->second);
        };
    }

    template <class D>
    static DesignKind Make() {
        // Casts to the concrete type and keeps the constness of the argument, so that the same
        // helper serves readers and writers.
        const auto own = [](auto& design) -> auto& {
            using Own = std::conditional_t<std::is_const_v<std::remove_reference_t<decltype(design)>>, const D, D>;
            return static_cast<Own&>(design);
        };
        // Copies the whole concrete design, not just its base. The meshes are shared with the
        // source, as the map holds pointers. `make_shared` remembers the concrete type, so the
        // design is destroyed properly although `Design` has no virtual destructor.
        DesignKind kind{[](const Design* source) {
                            return source ? std::make_shared<D>(static_cast<const D&>(*source)) : std::make_shared<D>();
                        },
                        {},
                        {},
                        {}};
        // Only a `PlaceOf` that can be called on a const design is noticed. Without one `place`
        // stays empty and must be tested before a call.
        if constexpr (requires(const D design, const Part part) { design.PlaceOf(part); })
            kind.place = [](const Design& design, const Part& part) {
                return static_cast<const D&>(design).PlaceOf(part);
            };
        if constexpr (requires(const D design, const Part part) { design.NameOf(part); })
            kind.name = [](const Design& design, const Part& part) {
                return static_cast<const D&>(design).NameOf(part);
            };
        // `value` is a pointer to a member. Its type needs `==` and a form for projects: either
        // methods that take the project, which come first, or an overload in `DesignStorage`. The
        // table keeps the order in which `Fields` names the values.
        D::Fields([&](const char* name, auto value) {
            kind.fields.push_back(
                {name,
                 [=](const Design& a, const Design& b) { return own(a).*value == own(b).*value; },
                 [=](Design& a, Design& b) { std::swap(own(a).*value, own(b).*value); },
                 [=](const Design& design, QDomDocument& document, QDomElement& parent, xSaveProject* project) {
                     const auto& stored = own(design).*value;
                     if constexpr (requires { stored.Write(document, parent, name, project); })
                         stored.Write(document, parent, name, project);
                     else
                         DesignStorage::Write(document, parent, name, stored);
                 },
                 [=](Design& design, const QDomElement& element, xLoadProject* project) {
                     auto& stored = own(design).*value;
                     if constexpr (requires { stored.Read(element, project); })
                         stored.Read(element, project);
                     else
                         DesignStorage::Read(element, stored);
                 },
                 {},
                 {},
                 {}});
            // Fills in the entry just added; the reference would not survive the next `push_back`.
            AddTeeth(kind.fields.back(), value, own);
        });
        return kind;
    }
};
