#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

/// One image file: what its header says and, when asked for, its samples.
struct ImageDicomData {
    /// Frame after frame, rows of columns. Grey samples are signed 16-bit with the rescale applied (Hounsfield
    /// units for a CT); colours are 8-bit RGB triples.
    std::vector<std::uint8_t> pixels;

    int bitsAllocated = 0;
    int bitsStored = 0;
    int samplesPerPixel = 0;
    bool isSigned = false;
    bool isInverted = false;  ///< low values are bright
    bool negativeIntensitySign = false;
    double rescaleIntercept = 0;
    double rescaleSlope = 1;
    double windowCenter = 1000;
    double windowWidth = 4000;

    std::array<int, 3> dimensions{};  ///< columns, rows, frames
    std::array<double, 3> spacing{};  ///< mm along a row, along a column, between slices; 0: the file doesn't say
    bool hasPosition = false;
    /// Without a position: the place along the patient's axis, from where and in which direction isn't said.
    std::optional<double> sliceLocation;
    std::array<double, 3> origin{};  ///< centre of the first voxel in the patient, mm
    bool hasDirections = false;
    std::array<double, 6> directionCosines{1, 0, 0, 0, 1, 0};  ///< direction of the rows, of the columns
    /// Of a file with several frames that tells where each lies; otherwise empty.
    std::vector<std::array<double, 3>> framePositions;
    bool framesTurn = false;         ///< they lie in different directions
    bool framesRunForwards = false;  ///< each lies in front of the one before, not behind it
    double gantryTilt = 0;           ///< degrees
    QString imageType;
    double sliceThickness = 0;

    double kV = 0;
    QString tubeCurrent;
    QString exposureTime;  ///< ms
    double dap = -1;       ///< dose-area product; negative: the file doesn't say

    QString patientId, patientName, patientSex, patientWeight, patientBirthDate;
    QString accessionNumber, institutionName, referringPhysician;
    QString studyId, studyInstanceUid, studyDescription, studyDateText, studyTime;
    QString seriesDescription, seriesNumber, seriesInstanceUid, seriesDateText;
    QString bodyPartExamined, protocolName, sliceThicknessText, spacingBetweenSlicesText, imageComments;
    QString modality, instanceNumber, sopInstanceUid, manufacturer, manufacturerModelName;

    std::size_t FrameSamples() const {
        return static_cast<std::size_t>(dimensions[0]) * static_cast<std::size_t>(dimensions[1]);
    }
    const std::int16_t* Grey() const { return reinterpret_cast<const std::int16_t*>(pixels.data()); }
};
