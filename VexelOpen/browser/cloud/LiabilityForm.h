#pragma once

#include "foundation/Result.h"

/// What a doctor signs before a production centre works for his patient.
struct LiabilityForm {
    QString doctor, patient, project, date;  ///< the last of the project
    QString today;
    QString address;  ///< of who makes the program

    /// As a PDF file; one that is there is replaced.
    Status Print(const QString& file) const;
};
