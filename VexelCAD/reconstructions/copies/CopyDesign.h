#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

/// A bar, and over it the prosthesis that the patient has, made anew. To panels it is a Reconstruction<AbutmentDesign>.
struct CopyDesign : AbutmentDesign {
    ToothImplants held;  ///< as the old prosthesis holds them, where its scan told that

    static void Fields(auto&& field) {
        AbutmentDesign::Fields(field);
        field("ReverseMarkerRegistrations", &CopyDesign::held);
    }
};
