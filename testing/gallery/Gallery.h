#pragma once

#include <QString>
#include <functional>
#include <vector>

class QLabel;
class QWidget;
class QVBoxLayout;

/// The gallery shows every widget of the kit in each of its states. A page is one function that fills
/// a column; GALLERY_PAGE in any file of pages/ adds one.
namespace gallery {

struct Page {
    QString name;
    std::function<void(QVBoxLayout*)> fill;
};
std::vector<Page>& Pages();

/// A captioned row of widgets, each with a caption of its own when one is given.
void AddRow(QVBoxLayout* column, const QString& caption, const std::vector<std::pair<QString, QWidget*>>& widgets);

/// Makes a widget look as under the pointer.
template <class W>
W* Hovered(W* widget) {
    widget->setAttribute(Qt::WA_UnderMouse);
    return widget;
}
template <class W>
W* Disabled(W* widget) {
    widget->setEnabled(false);
    return widget;
}

struct Adder {
    Adder(const char* name, std::function<void(QVBoxLayout*)> fill) { Pages().push_back({name, std::move(fill)}); }
};

}  // namespace gallery

#define GALLERY_PAGE(name)                                      \
    static void Fill##name(QVBoxLayout* column);                \
    static const gallery::Adder kAdd##name{#name, &Fill##name}; \
    static void Fill##name(QVBoxLayout* column)
