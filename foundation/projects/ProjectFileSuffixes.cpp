/*
 * Offers fixed lists of the file suffixes that make up a project. Each list is built at its first
 * call and handed out by reference from then on. The binary CAD list and the complete list are
 * derived from others, so a new CAD suffix reaches both without further changes.
 */
#include "foundation/projects/ProjectFileSuffixes.h"

#include <algorithm>

namespace ProjectFileSuffixes {

using List = std::vector<QString>;

const List& GetCoreProjectFileSuffixes() {
    static const List list{"pr", "prinfo", "stlinfo", "mobile", "erp"};
    return list;
}

const List& GetDocumentProjectFileSuffixes() {
    static const List list{"pr", "stlinfo", "mobile"};
    return list;
}

const List& GetCadProjectFileSuffixes() {
    // An entry must end in the two letters that GetCadBinaryFileSuffixes replaces.
    static const List list{"qvpr",   "bspr",    "tspr", "cspr",   "spr",   "mpr",   "apr",
                           "mmpr",   "ipscpr",  "scpr", "ipsspr", "sspr",  "gppr",  "copr",
                           "iptspr", "ipdtspr", "ppr",  "sgpr",   "bgapr", "bgipr", "iptiqvpr"};
    return list;
}

const List& GetCadBinaryFileSuffixes() {
    static const List list = [] {
        List made = GetCadProjectFileSuffixes();
        // "qvpr" becomes "qvbd" and "bgapr" becomes "bgabd". Changing the copy in place keeps the
        // positions of both lists equal.
        for (QString& suffix : made) suffix.replace(suffix.size() - 2, 2, "bd");
        return made;
    }();
    return list;
}

const List& GetJsonProjectFileSuffixes() {
    static const List list{"pr.json", "prinfo.json", "stlinfo.json", "mobile.json"};
    return list;
}

const List& GetJsonProjectDataSuffixes() {
    static const List list{"pr.json.data", "prinfo.json.data", "stlinfo.json.data", "mobile.json.data"};
    return list;
}

const List& GetAllProjectSaveFileSuffixes() {
    static const List list = [] {
        List all;
        // The document list is absent because the core list already contains its three suffixes. A
        // suffix added only there would have to be added here too.
        for (const List* part :
             {&GetCoreProjectFileSuffixes(), &GetCadProjectFileSuffixes(), &GetCadBinaryFileSuffixes(),
              &GetJsonProjectFileSuffixes(), &GetJsonProjectDataSuffixes()})
            for (const QString& suffix : *part)
                if (std::find(all.begin(), all.end(), suffix) == all.end()) all.push_back(suffix);
        return all;
    }();
    return list;
}

}  // namespace ProjectFileSuffixes
