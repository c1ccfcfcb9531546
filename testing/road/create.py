"""What a patient's "Import/Create" begins besides a plan: the CT of a prosthesis, and designs on scans alone."""
from pathlib import Path

from driving import *
from driving.studies import *


def import_prosthesis(series):
    folder = Path.home() / f"prosthesis{series}"
    phantom("dicom", folder, "--size", "96", "--spacing", "1.2", "--series", series, "--name", "Meierling^Anna")
    file_dialog(folder)
    press(label="Import/Create")
    menu("Double scan > Upper jaw prosthesis DICOM > Import DICOM folder")


def import_anatomy(name, count, answer=None):
    """Another of the same kind brings the question what becomes of the first."""
    phantom("scan", Path.home() / name, "--triangles", "2000")
    press(label="Import/Create")
    file_dialog(Path.home() / name)
    menu("Import 3D object > Anatomy")
    if answer:
        press(label=answer, window="showWarningDialog")
    wait_for(label=f"3D Objects ({count})", patience=LOAD)
    return {path.stem for path in next(Path.home().rglob("Storage")).glob("*/Projects/*.stl")}


def series():
    return {path.parent.name for path in next(Path.home().rglob("Storage")).glob("*/*/*.dcm")}


import_study("--name", "Meierling^Anna")
(patient,) = series()
import_prosthesis("2")
wait_for(label="CT, Upper jaw", patience=LOAD)
(first,) = series() - {patient}
import_prosthesis("3")
press("okButton", window="showWarningDialog", patience=LOAD)
wait_for(label="Images: 96", patience=LOAD)
picture("create-1-prosthesis")
assert first not in series() and len(series()) == 2, "the new one takes the old one's place"

assert import_anatomy("first.stl", 1) == {"[Anatomy]first"}
assert import_anatomy("second.stl", 2, "No") == {"[Anatomy]first", "[Anatomy]second"}
assert import_anatomy("third.stl", 1, "Yes") == {"[Anatomy]third"}

scan = Path.home() / "lower.stl"
phantom("scan", scan, "--triangles", "20000")
press(label="Import/Create")
menu("New Tessaly\u00ae Conversion")
wait_for("AddNewReconstructionWidget", patience=LOAD)
file_dialog(scan)
press("btnImport_cmbLowerJaw")
wait_for("cmbLowerJaw", patience=LOAD)
press("okButton", window="AddNewReconstructionWidget")
wait_for("lblTitle", says="Register Scan Abutment", patience=LOAD)
picture("create-2-decoding")
save_project("Decoding")
leave()
open_project()
wait_for("lblTitle", says="Register Scan Abutment", patience=LOAD)
leave()

press(label="Import/Create")
menu("New Try-In/Rx GUIDE")
wait_for(label="Try-in/Rx GUIDE", window="AddNewReconstructionWidget", patience=LOAD)
picture("create-3-try-in")
press("cancelButton", window="AddNewReconstructionWidget")
gone("frmMainForm", patience=LOAD)
