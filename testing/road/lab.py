"""A laboratory has a scan and no CT: it opens from the patient list, becomes a printable model, and leaves as a file."""
import zipfile
from pathlib import Path

from driving import *
from driving.designs import *
from driving.studies import *

home = Path.home()
phantom("scan", home / "lower.ply", "--triangles", "60000")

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

press(label="Load Object From Library")
file_dialog(home / "lower.ply")
press(label="Import 3D Object")
type("projectNameLbl", "Kept")
key("Return")
press("okButton", window="CatalogueWidget")
gone("CatalogueWidget")
picture("lab-1-kept")
press(label="Undo")

press("nextButton")
press(label="Yes")
press(label="Add Reconstruction")
begin("Model")
at_step("Model Edit")
save_project("Model")
leave()

open_project()
at_step("Model Edit")
picture("lab-2-again")
file_dialog(home / "again.ply")
press("objectsTreeTitle")  # it is folded where it would cover the scan
press("treeListWidget", at=(0.2, 0.9), button="R")
menu("Export > Export To PLY")
press(label="No")
wait_for("treeListWidget")
assert b"uchar red" in (home / "again.ply").read_bytes()[:400], "the scan has lost its colours"
for step in ("Boundary Extrude", "Add Text"):
    go_on(step)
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
