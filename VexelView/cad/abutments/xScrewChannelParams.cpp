/*
 * Turns a screw channel into the numbers of a panel and back, within the ranges that an implant's
 * library entry gives. ShowChannel narrows the ranges and the list of types, fills in the values
 * and hides what the type doesn't use; GetChannel reads the values back into a copy of the
 * channel. The constructor and Limit share the order of Numbers(), by which the usual ranges are
 * stored and restored. The panel holds diameters and the channel radii, so they are doubled going
 * in and halved coming out.
 */
#include "VexelView/cad/abutments/xScrewChannelParams.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

// Keeps the declared ranges before Limit can narrow them, so that the limits of one implant don't
// linger for the next.
xScrewChannelParams::xScrewChannelParams() {
    for (const params::Number<float>* const number : Numbers())
        m_usual.push_back({number->Min, number->Max, number->Step});
}

// The order counts: m_usual is filled and read by the index in this list.
std::vector<params::Number<float>*> xScrewChannelParams::Numbers() {
    return {&SlotDiameter, &Inclination,    &Rotation,          &TopDiameter,    &TransitionHeight,
            &BottomHeight, &BottomDiameter, &OvalizationLength, &VerticalOffset, &ToleranceOffset};
}

void xScrewChannelParams::ShowChannel(const TPillarParams& channel, const xImplantLibraryEntry* implant) {
    // Has to come first: the type is chosen among the items that Limit offers, and the values
    // belong to the ranges it sets.
    Limit(implant, channel.Parametric);
    SetTypeSelectedItemEmit(channel.Parametric ? Parametric : channel.Inclined ? Inclined : Slot, false);
    SetSlotDiameterEmit(2 * channel.SlotRadii, false);
    SetInclinationEmit(channel.Inclination, false);
    SetRotationEmit(channel.Rotation, false);
    SetTopDiameterEmit(2 * channel.TopRadius, false);
    SetTransitionHeightEmit(channel.TransitionHeight, false);
    SetBottomHeightEmit(channel.BottomHeight, false);
    SetBottomDiameterEmit(2 * channel.BottomRadius, false);
    SetOvalizationLengthEmit(channel.SplitWidth, false);
    SetVerticalOffsetEmit(channel.VerticalOffset, false);
    SetToleranceOffsetEmit(channel.ExtendToleranceOffset, false);
    ShowWhatCounts(channel, true);
}

void xScrewChannelParams::Limit(const xImplantLibraryEntry* implant, bool parametric) {
    constexpr float SteepestForm = 30;
    const std::vector<params::Number<float>*> numbers = Numbers();
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        numbers[i]->Min = m_usual[i].least, numbers[i]->Max = m_usual[i].most;
        numbers[i]->Step = m_usual[i].step;
    }
    m_mostAside = MostAside;
    m_channel = implant ? m_channels.Find(*implant) : std::nullopt;
    constexpr int NeverLeaning = 7;
    // Selected is an index into Items, not a type. An implant with a form but no leaning gets Slot
    // and Parametric, so index 1 means Parametric there, and GetType has to look it up.
    Type.Items = {Slot};
    Type.ItemLabels = {tr("Slot")};
    const bool mayLean = !implant || implant->angulatedScrewChannelType != NeverLeaning;
    if (mayLean) Type.Items.push_back(Inclined), Type.ItemLabels.push_back(tr("Inclined"));
    if (m_channel) Type.Items.push_back(Parametric), Type.ItemLabels.push_back(tr("Parametric"));
    // The list may have become shorter, and GetType would otherwise read past its end.
    if (Type.Selected >= static_cast<int>(Type.Items.size())) Type.Selected = 0;
    NotifyTypeAllChanged();
    if (!implant) return;
    const std::pair<const char*, params::Number<float>*> all[]{{"TopDiameter", &TopDiameter},
                                                               {"TransitionHeight", &TransitionHeight},
                                                               {"BottomHeight", &BottomHeight},
                                                               {"BottomDiameter", &BottomDiameter},
                                                               {"Rotation", &Rotation},
                                                               {"Inclination", &Inclination},
                                                               {"VerticalOffset", &VerticalOffset},
                                                               {"OvalizationLength", &OvalizationLength}};
    for (const auto& [name, number] : all) {
        const auto range = implant->screwAccess.find(name);
        if (range == implant->screwAccess.end()) continue;
        number->Min = range->second.least, number->Max = range->second.most;
        // A step of 0 or less leaves the usual one.
        if (range->second.step > 0) number->Step = range->second.step;
    }
    const auto aside = implant->screwAccess.find("HorizontalOffset");
    if (aside != implant->screwAccess.end()) m_mostAside = aside->second.value;
    m_steepestForm = implant->axisScrewChannelMaxUserAngle.value_or(SteepestForm);
    // An angle of 25 in the entry narrows -60 to 60 to -25 to 25. Without one, the parametric form
    // gets 30 and the other types keep their maximum, which then bounds the negative side too.
    const float most = parametric ? m_steepestForm : implant->axisScrewChannelMaxUserAngle.value_or(Inclination.Max);
    Inclination.Min = std::max(Inclination.Min, -most), Inclination.Max = std::min(Inclination.Max, most);
}

// Goes by the selected type, so the type has to be set before.
void xScrewChannelParams::ShowWhatCounts(const TPillarParams& channel, bool open) {
    const bool inclined = GetType() == Inclined;
    SetTypeVisible(open);
    SetHelpAsideVisible(open && FarthestAside(channel) > 0);
    SetSlotDiameterVisible(open && GetType() != Parametric);
    SetInclinationVisible(open && GetType() != Slot);
    SetRotationVisible(open && GetType() != Slot);
    SetTopDiameterVisible(open && inclined);
    SetTransitionHeightVisible(open && inclined);
    SetBottomHeightVisible(open && inclined);
    SetBottomDiameterVisible(open && inclined);
    SetOvalizationLengthVisible(open && inclined);
    SetVerticalOffsetVisible(open && inclined);
}

float xScrewChannelParams::FarthestAside(const TPillarParams& channel) const {
    return std::min(m_mostAside, abutments::FarthestAside(channel));
}

ChannelHandles::Limits xScrewChannelParams::GetLimits(const TPillarParams& channel) const {
    const auto range = [](const auto& number) { return std::array{number.Min, number.Max}; };
    const float offset = channel.VerticalOffset;
    // Only the inclined type shows the vertical offset. For the others both ends are the channel's
    // present offset, say 0.5 and 0.5, which leaves handles no room.
    return {VerticalOffset.Visible ? range(VerticalOffset) : std::array{offset, offset}, range(Inclination),
            range(Rotation), FarthestAside(channel)};
}

TPillarParams xScrewChannelParams::GetChannel(TPillarParams channel) const {
    channel.Inclined = GetType() == Inclined;
    channel.Parametric = GetType() == Parametric;
    // Without a form for the implant, the screw's measures stay as they were passed in.
    if (channel.Parametric && m_channel) {
        channel.ScrewRadius = m_channel->D / 2;
        channel.ScrewH = std::max(0.f, m_channel->H);
        channel.ScrewV = m_channel->V;
        channel.ScrewL = m_channel->L;
        channel.ScrewType = m_channel->Type;
    }
    channel.SlotRadii = SlotDiameter.Value / 2;
    channel.Inclination = Inclination.Value;
    // The range on the panel may still be that of the type before.
    if (channel.Parametric) channel.Inclination = std::clamp(channel.Inclination, -m_steepestForm, m_steepestForm);
    channel.Rotation = Rotation.Value;
    channel.TopRadius = TopDiameter.Value / 2;
    channel.TransitionHeight = TransitionHeight.Value;
    channel.BottomHeight = BottomHeight.Value;
    channel.BottomRadius = BottomDiameter.Value / 2;
    channel.SplitWidth = OvalizationLength.Value;
    channel.VerticalOffset = VerticalOffset.Value;
    channel.ExtendToleranceOffset = ToleranceOffset.Value;
    // Comes after the values above, as the farthest way aside is worked out from the channel that
    // holds them. An Aside of length 2 where 1 is allowed is halved and keeps its direction.
    if (const float far = length(channel.Aside), most = FarthestAside(channel); far > most)
        channel.Aside = channel.Aside * (most / far);
    return channel;
}

// Runs the channel through a temporary panel, so that a change of implant meets the same limits as
// editing by hand.
TPillarParams xScrewChannelParams::FitTo(const xImplantLibraryEntry& implant, const TPillarParams& channel) {
    xScrewChannelParams own;
    own.ShowChannel(channel, &implant);
    return own.GetChannel(channel);
}

// Replaces the callbacks set before, so there is one listener at a time.
void xScrewChannelParams::OnChannelChanged(const std::function<void()>& call) {
    const auto changed = [call](auto, auto) { call(); };
    Type.ChangedCallback = changed;
    for (params::Number<float>* const number : Numbers()) number->ChangedCallback = changed;
}
