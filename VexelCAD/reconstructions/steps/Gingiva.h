#pragma once

#include <QDomDocument>

#include "VexelCAD/library/gingiva/GrowGum.h"

/// Gum that is grown under new teeth, as the user has set it.
struct TGingivaParams : gingiva::Shape {
    std::vector<std::vector<ml::vec3f>> BaseContours;  ///< it stays within these: closed, through places on the jaw

    bool operator==(const TGingivaParams&) const = default;
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};
