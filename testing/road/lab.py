"""A laboratory has a scan and no CT: it opens from the patient list, becomes a printable model, and leaves as a file."""
import subprocess
import zipfile
from pathlib import Path

import driving
from driving import *

LOAD = 60  # patience for what reads or writes a whole study
program = driving.program
home = Path.home()
phantom = Path(program.process.args[0]).with_name("quvero_phantom")
subprocess.run([phantom, "scan", home / "lower.ply", "--triangles", "60000"], check=True)


def save(name):
    press("saveProjectButton")
    type("projectNameLbl", name)
    press("okButton", window="saveProjectNameDialog")
    gone("saveProjectNameDialog", patience=LOAD)


press(label="Add patient")
type("patientName", "Lab", window="TEditStudyDialog")
press("okButton", window="TEditStudyDialog")
gone(window="TEditStudyDialog")
file_dialog(home / "lower.ply")
menu("Import DICOM file(s)", label="Import/Create")
press(label="3D Objects")
press(label="Open")
wait_for("btnImportFromFile", patience=LOAD)
picture("lab-1-scan")
assert not exists(label="Implants"), "there is no CT to plan in"

press("nextButton")
press(label="Add Reconstruction")
press("okButton", window="AddNewReconstructionWidget")
find("lblTitle", says="Model Edit", patience=LOAD)
save("Model")
press(label="Exit")
gone(window="frmMainForm", patience=LOAD)

press(label="Projects")
press(label="Open")
find("lblTitle", says="Model Edit", patience=LOAD)
picture("lab-2-again")
file_dialog(home / "again.ply")
press("treeListWidget", at=(0.2, 0.9), button="R")
menu("Export To PLY")
press(label="No")
wait_for("treeListWidget")
assert b"uchar red" in (home / "again.ply").read_bytes()[:400], "the scan has lost its colours"
for step in ("Boundary Extrude", "Add Text"):
    press("nextButton")
    find("lblTitle", says=step, patience=LOAD)
press("nextButton")
picture("lab-3-finished")
press(label="Export")
picture("lab-4-export")
file_dialog(home / "out.stl")
press("btnExportManufacturingTools")
assert list(home.glob("out*.stl")), "nothing was exported"
press(label="Objects")
picture("lab-5-objects")

file_dialog(home / "report.zip")
menu("Report Issue", label="Help")
press("btnOk", window="ReportIssueDialog")
press("okButton", window="showWarningDialog")
assert zipfile.is_zipfile(home / "report.zip"), "the report isn't there to be sent"
