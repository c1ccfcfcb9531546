#pragma once

struct CrownDesign;

/// Whether gum was modelled around the tooth's crown, which stands on an implant.
bool HasPinkWax(const CrownDesign& design, int tooth);
