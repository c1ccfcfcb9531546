#pragma once

class PatientList;
class QWidget;
class TDatabase;

/// Lets the user add doctors and delete them with all their patients, as `list` asks. The lists must outlive the
/// window.
void ServeDoctors(PatientList& list, TDatabase& database, QWidget* window);
