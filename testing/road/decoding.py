"""Coded healing abutments are read for another program, and nothing is designed."""
from pathlib import Path

import driving
from driving import *
from driving.designs import *
from driving.program import Program
from driving.studies import *

home = Path.home()
patient = ["--implants", "36,46", "--abutments", "5,7"]
library, conversion = dict(window="CatalogueWidget"), dict(window="TessalyDecodingPreviewWidget")

phantom("scan", home / "lower.stl", "--triangles", "250000", "--scan-noise", "0.01", *patient)
open_study(*patient)
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Tessaly® Decoding")
at_step("Scan Orientering")
picture("decoding-1-orientation")
press("nextButton")
press(label="Yes", window="showWarningDialog")
at_step("Register Scan Abutment")
assert find("nextButton")["text"] == "Export"
press("nextButton")
assert "Al least one marker" in text("errorLbl", window="showWarningDialog")
press("okButton", window="showWarningDialog")
press("gwMandible", at=TEETH[36])
click((840, 388))
press("gwMandible", at=TEETH[46])
click((627, 388))
press("TessalyDecoding")
find("lblHint", patience=LOAD, **library)
press("btnPrev", **library)
press("okButton", **library)
find(label="Next Library", patience=LOAD)
picture("decoding-2-read")
press("nextButton")
find("btnExport", patience=LOAD, **conversion)
press("btnCancel", **conversion)
at_step("Register Scan Abutment")  # nothing was written, so the work isn't at its end
press("nextButton")
find("btnExport", patience=LOAD, **conversion)
file_dialog(home)
press("btnExport", **conversion)
find("btnAddReconstruction", patience=LOAD)
assert len([*home.glob("*.conversioninfo")]) == 1
picture("decoding-3-exported")

# Another program starts this one for a folder: it only decodes, and leaves files there.
folder = home / "case"
folder.mkdir()
old = driving.program
old.end()
driving.program = Program([old.process.args[0], "--exocad-tessaly-convertor", str(folder)], old.pictures)
wait_for("AddNewReconstructionWidget", patience=LOAD)
file_dialog(home / "lower.stl")
press("btnImport_cmbLowerJaw")
wait_for("cmbLowerJaw", patience=LOAD)
press("okButton", window="AddNewReconstructionWidget")
at_step("Register Scan Abutment")
press("gwMandible", at=TEETH[36])
click((1148, 372))
press("TessalyDecoding")
find("okButton", patience=LOAD, **library)
press("okButton", **library)
press("nextButton")
find("btnExportRepeat", patience=LOAD, **conversion)
picture("decoding-4-only")
press("btnExport", **conversion)
assert driving.program.process.wait(60) == 0
assert len([*folder.glob("*.conversioninfo")]) == 1
