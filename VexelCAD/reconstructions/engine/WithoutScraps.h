#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

/// Scanners leave scraps of cheeks and tongue beside a jaw. To what is made on it, or kept off it, they are obstacles.
/// Their area tells them, as scan bodies from a library may have few triangles.
MeshPtr WithoutScraps(const MeshPtr& scan);
