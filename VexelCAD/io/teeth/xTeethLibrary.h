#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/library/teeth/LibraryTooth.h"

/// A named set of teeth in a folder: a description, and the meshes of the upper right and lower left teeth. Those of
/// the other side are their mirror images.
class xTeethLibrary {
public:
    struct Tooth {
        int number;             ///< 11 to 48
        teeth::ToothPose pose;  ///< in the library's own arch
        int shape = 0;          ///< the tooth whose meshes it takes; 0: it has its own
    };
    QString name = "Teeth_library", guid = "Teeth_library";
    bool prefabricated = false;
    std::vector<Tooth> teeth;

    static constexpr char Description[] = "meta_data.xml";
    /// The description alone. Fails when it is missing or damaged. A missing wisdom tooth is a second molar behind the
    /// other one.
    static Result<xTeethLibrary> Read(const QString& folder);
    /// With the meshes that `find` gives. The description is written last, so that no half library is ever found.
    Status Write(const QString& folder, const teeth::ToothSource& find);

    /// Its meshes, turned so that their y axis follows the arch. Fails when the library lacks the tooth.
    Result<std::shared_ptr<const teeth::LibraryTooth>> LoadTooth(int number) const;

private:
    friend class xTeethDatabase;
    double TurnToArch(const Tooth& tooth) const;
    void AddWisdomTeeth();
    Status WriteDescription() const;
    QString m_folder;
};
