/*
 * Turns the known measures of a phantom into JSON text, section by section. The ordered JSON type
 * keeps keys in the order they are inserted, so the order of the statements is the order in the
 * output. Lists filled by `push_back` get their key with the first element, while the canals,
 * arches and occlusal plane are written even when empty.
 */
#include "testing/phantom/truth.h"

#include <nlohmann/json.hpp>

namespace phantom {

std::string ToJson(const Truth& truth) {
    nlohmann::ordered_json out;
    // Without teeth the key is missing rather than an empty array, so a reader has to allow for
    // that.
    for (const ToothTruth& t : truth.teeth)
        out["teeth"].push_back({{"fdi", t.fdi},
                                {"cervix", t.cervix},
                                {"axis", t.axis},
                                {"distal", t.distal},
                                {"outward", t.outward},
                                {"tip", t.tip},
                                {"apices", t.apices},
                                {"width", t.width},
                                {"crownHeight", t.crownHeight},
                                {"rootLength", t.rootLength}});
    for (const GapTruth& g : truth.gaps)
        out["gaps"].push_back({{"fdi", g.fdi}, {"crest", g.crest}, {"axis", g.axis}, {"width", g.width}});
    // Pairs hold pointers so that the canals' lines aren't copied just to loop over both.
    for (const auto& [name, canal] : {std::pair{"left", &truth.leftCanal}, std::pair{"right", &truth.rightCanal}})
        out["canals"][name] = {{"radius", canal->radius}, {"centre", canal->centre}};
    out["upperArch"] = truth.upperArch;
    out["lowerArch"] = truth.lowerArch;
    out["occlusalPlane"] = {{"point", truth.occlusalPoint}, {"normal", truth.occlusalNormal}};
    for (const MarginTruth& m : truth.margins) out["margins"].push_back({{"fdi", m.fdi}, {"line", m.line}});
    for (const ImplantTruth& i : truth.implants)
        out["implants"].push_back({{"fdi", i.fdi},
                                   {"platform", i.platform},
                                   {"axis", i.axis},
                                   {"flat", i.flat},
                                   {"diameter", i.diameter},
                                   {"length", i.length},
                                   {"scanBodyHeight", i.scanBodyHeight},
                                   {"scanBodyDiameter", i.scanBodyDiameter}});
    // The ball's radius decides for the rod as well: at 0 neither key appears.
    if (truth.ballRadius > 0) {
        out["rod"] = {{"ends", truth.rod}, {"radius", truth.rodRadius}};
        out["ball"] = {{"centre", truth.ball}, {"radius", truth.ballRadius}};
    }
    return out.dump(1) + "\n";
}

}  // namespace phantom
