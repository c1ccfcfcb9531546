"""Two implants are told by their coded healing abutments, after a wrong click. What other programs get is measured, and
they get custom abutments."""
import json
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--implants", "36,46", "--abutments", "5,7"]
AT_36, AT_46, MOLAR = (0.779, 0.43), (0.217, 0.43), (0.217, 0.32)
library, conversion = dict(window="CatalogueWidget"), dict(window="TessalyDecodingPreviewWidget")


def refused(reason):
    assert reason in text("errorLbl", window="showWarningDialog")
    press("okButton", window="showWarningDialog")


phantom("scan", home / "lower.stl", "--triangles", "400000", "--scan-noise", "0.01", *patient)
open_study(*patient)
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Custom Abutment", 36, 46)
at_step("Scan Bodies")
press(label="Tessaly® Decoding")
refused("Registration point has not been placed")
press(kind="x3DViewWidget", at=AT_36)
press("gwMandible", at=TEETH[46])
press(kind="x3DViewWidget", at=MOLAR)
press(label="Tessaly® Decoding")
find("errorLbl", window="showWarningDialog", patience=LOAD)
refused("Tooth 46")
press(label="Cancel", **library)
press(kind="x3DViewWidget", at=AT_46)
press(label="Tessaly® Decoding")
assert "36: Conical Tapered, 4 mm, 5 mm high" in find("lblHint", patience=LOAD, **library)["text"]
assert "46: Internal Hex Parallel, 4.2 mm, 7 mm high" in text("lblHint", **library)
picture("markers-1-read")
press("btnPrev", **library)
press("okButton", **library)
find(label="Next Library", patience=LOAD)
press(label="Next Library")
find(label="2/2: Conical Tapered")
press(label="Undo")
find(label="1/2: Internal Hex Parallel")
picture("markers-2-found")

press(label="Export Conversion")
find("btnExport", patience=LOAD, **conversion)
choose("cmbExportType", "Exocad", **conversion)
picture("markers-3-conversion")
file_dialog(home)
press("btnExport", **conversion)
gone("btnExport", patience=LOAD, **conversion)
assert "Platform Size: 4.2 mm" in next(home.glob("*.conversioninfo")).read_text()
points = {point for triangle in triangles(next(home.glob("*-marker.stl"))) for point in triangle}
for implant, height in zip(json.loads(phantom("truth", *patient))["implants"], (10, 8.8)):
    top, axis = add(implant["platform"], implant["axis"], height), implant["axis"]
    channel = [p for p in points if math.dist(p, top) < 1.1]
    away = math.dist(top, [sum(p[i] for p in channel) / len(channel) for i in range(3)])
    assert away < 0.05, f"the scan body of {implant['fdi']} is {away:.3f} mm beside its place"
    print(implant["fdi"], f"{away:.3f} mm")

file_dialog(home)
press(label="Export Tessaly® Screw Detection")
wait_for(label="Undo")
assert len([*home.glob("*___Marker___*.stl")]) == 2

go_on_later("Markers", "Scan Bodies")
menu("Emergence Profile", "nextButton")
refused("prior to proceed")
for tooth, size in ((36, "4 x 11.5 mm"), (46, "4.2 x 11.5 mm")):
    press("gwMandible", at=TEETH[tooth])
    press(label="Replace Tessaly® With A Compatible")
    row("lstColumn3", size, **library)
    press("okButton", **library)
picture("markers-4-compatible")
go_on("Edit Emergence Profile", way="Emergence Profile")
picture("markers-5-profiles")
