#pragma once

#include "VexelCAD/catalogues/xParametricScrewChannelDatabase.h"
#include "VexelCAD/tools/abutments/ChannelHandles.h"
#include "VexelCAD/tools/params/declare.h"

/// The way to a screw: straight, leaning, or of the form that its implant asks for.
class xScrewChannelParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(HelpAside, QObject::tr("Move in view plane: SHIFT + Left Mouse Button"), 25)
    PARAM_COMBOBOX(Type, QObject::tr("Type"), {0, 1}, {QObject::tr("Slot"), QObject::tr("Inclined")}, 0, 26)
    PARAM_NUMBER(float, SlotDiameter, QObject::tr("Diameter"), "mm", 3, 0.1f, 30, 0.01f, 27)
    PARAM_NUMBER(float, Inclination, QObject::tr("Inclination"), QString(QChar(0xb0)), 0, -60, 60, 1, 28)
    PARAM_NUMBER(float, Rotation, QObject::tr("Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, 29)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 2.55f, 0.1f, 30, 0.1f, 30)
    PARAM_NUMBER(float, TransitionHeight, QObject::tr("Transition Height"), "mm", 8, 0.1f, 10, 0.1f, 31)
    PARAM_NUMBER(float, BottomHeight, QObject::tr("Bottom Height"), "mm", 0.1f, 0.1f, 10, 0.1f, 32)
    PARAM_NUMBER(float, BottomDiameter, QObject::tr("Bottom Diameter"), "mm", 3.5f, 0.1f, 30, 0.1f, 33)
    PARAM_NUMBER(float, OvalizationLength, QObject::tr("Ovalization Length"), "mm", 0, 0, 10, 0.1f, 34)
    PARAM_NUMBER(float, VerticalOffset, QObject::tr("Vertical Offset"), "mm", 0, -1, 4, 0.1f, 35)
    PARAM_NUMBER(float, ToleranceOffset, QObject::tr("Tolerance Offset"), "mm", 0.02f, -0.5f, 0.5f, 0.01f, 36)

public:
    xScrewChannelParams();
    /// Within what the implant's library allows. One that isn't known allows the usual.
    void ShowChannel(const TPillarParams& channel, const xImplantLibraryEntry* implant);
    /// `was`: has what isn't shown.
    TPillarParams GetChannel(TPillarParams was) const;
    /// How far handles may move it: as its values go, and so that a driver gets to the screw.
    ChannelHandles::Limits GetLimits(const TPillarParams& channel) const;
    void OnChannelChanged(const std::function<void()>& call);
    /// The channel for another implant, as near to it as that one's library allows.
    static TPillarParams FitTo(const xImplantLibraryEntry& implant, const TPillarParams& channel);

protected:
    enum Types : int { Slot, Inclined, Parametric };
    Types GetType() const { return static_cast<Types>(Type.Items[Type.Selected]); }
    std::vector<params::Number<float>*> Numbers();
    void ShowWhatCounts(const TPillarParams& channel, bool open);

private:
    void Limit(const xImplantLibraryEntry* implant, bool parametric);
    float FarthestAside(const TPillarParams& channel) const;

    static constexpr float MostAside = 1;  ///< where the library tells nothing
    float m_mostAside = MostAside;
    float m_steepestForm = 30;  ///< of the form that the implant asks for, in degrees
    struct Range {
        float least, most, step;
    };
    std::vector<Range> m_usual;  ///< of the numbers
    const xParametricScrewChannelDatabase m_channels;
    std::optional<xParametricScrewChannelDatabase::Channel> m_channel;  ///< that the implant asks for
};
