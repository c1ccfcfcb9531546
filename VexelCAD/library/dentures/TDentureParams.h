#pragma once

/// What shapes a denture. Lengths in mm.
struct TDentureParams {
    float Offset = 0;               ///< the gap between the jaw and the base
    float Thickness = 3;            ///< of the base, in its middle
    float PerimeterThickness = 3;   ///< at its border
    float GingivaExtension = 0.5f;  ///< how far the gum stands out from the teeth below their necks
    float GingivaThickness = 5;     ///< how far around the teeth it reaches
    float GingivaSmoothness = 1.5f;
    float TeethOffset = 0.2f;           ///< the gap between a tooth and its pocket, for the glue
    float ToothHeelsOffset = 0;         ///< of the base around teeth that are cut off below, besides the gap
    float MinDentureThickness = 1;      ///< of what stays between a tooth and the jaw
    float PocketSmoothness = 10;        ///< iterations on what a milling tool changes in the pockets
    bool ToothReductionCoping = false;  ///< the teeth are made apart and glued into pockets, else all is one body

    bool operator==(const TDentureParams&) const = default;
};
