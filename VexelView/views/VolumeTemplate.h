#pragma once

#include <QColor>
#include <QImage>
#include <QString>
#include <vector>

#include "foundation/Result.h"

/// One point of a transfer function: how a value of the volume looks.
struct TVolumeOptionsPoint {
    int Intensity = 0;
    double Alpha = 0;  ///< opacity from 0 to 1
    double Red = 0, Green = 0, Blue = 0;
};

enum class TShadingModeX : int { None, Bright, Dark, Shining, Custom };

/// Values that templates carry for other renderers. They are kept, not used.
struct LightSettings {
    double LightDistance = 4.25, LightSize = 3, LightIntensity = 100, LightTheta = 90, LightPhi = -50;
    double BackgroundIntensity = 1, Background2Intensity = 1;
    double ApertureSize = 0, ExposureTime = 0.77, Glossiness = 0.5, SpecularStrength = 0.1;
    QColor LightColor = Qt::white, BackgroundColor = Qt::black, Background2Color;
};

/// A ".3dv" file: everything that decides how the volume looks in 3-D.
struct VolumeTemplate {
    /// In rising order of intensity. -1024 in the first and 3071 in the last stand for the ends of the volume's range.
    std::vector<TVolumeOptionsPoint> Points;
    bool MIP = false;
    TShadingModeX Shading = TShadingModeX::None;
    double Opacity = 1;
    LightSettings Light;
    QImage Thumbnail;

    /// What the file leaves out stays as it is here.
    Status Load(const QString& path);
    Status Save(const QString& path) const;

    /// "X-Ray", "Bones", "Soft Tissues" and "Teeth"; without points for another name.
    static VolumeTemplate Standard(const QString& name);
    static QStringList StandardNames();
    /// Where the user's templates of that name lie.
    static QString StandardPath(const QString& name);
    /// Writes those of the four that the user's folder lacks.
    static Status CreateStandardFiles();
};
