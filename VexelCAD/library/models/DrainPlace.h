#pragma once

/// Where the user has moved the channels through which a model drains, across its bottom: to the side, towards the
/// front teeth, in mm, and turned about its way up, in radians.
struct DrainPlace {
    float Aside = 0, Ahead = 0, Turn = 0;
};
