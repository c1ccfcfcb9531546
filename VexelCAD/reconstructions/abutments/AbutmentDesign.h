#pragma once

#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/reconstructions/engine/DesignKind.h"

/// By the numbers of their teeth.
struct AbutmentPlans : std::map<int, abutments::Plan> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// Abutments on the implants of one jaw.
struct AbutmentDesign : Design {
    AbutmentPlans plans;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("Abutments", &AbutmentDesign::plans);
    }
};
