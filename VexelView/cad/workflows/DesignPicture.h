#pragma once

#include <QPixmap>
#include <map>

struct Tooth;

/// Both jaws from above with the teeth that a design is for, and the design's sign between them.
QPixmap DesignPicture(const QString& design, const std::map<int, Tooth>& teeth, QSize size);
