"""Two implants are found by their scan bodies, after wrong clicks and a wrong library, and get custom abutments. Half of
it is done in another session."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.studies import *

home = Path.home()
patient = ["--implants", "36,46"]
BODY_36, BODY_46 = (0.779, 0.43), (0.217, 0.43)


def refused(reason):
    assert reason in text("errorLbl", window="showWarningDialog")
    press("okButton", window="showWarningDialog")


def take(size):
    row("lstColumn3", size, window="CatalogueWidget")
    press("okButton", window="CatalogueWidget")


phantom("scan", home / "lower.stl", "--triangles", "150000", "--scan-noise", "0.01", *patient)
open_study(*patient)
import_scan(home / "lower.stl")

press(label="CAD Project")
begin("Custom Abutment", 36, 46)
at_step("Scan Bodies")
press(kind="x3DViewWidget", at=BODY_36)
assert "Generic Conical Tapered" in text("lblHint", window="CatalogueWidget")  # the library was found, the size can't be
picture("implants-1-library")
choose("cmbDiameter", "4", window="CatalogueWidget")
take("4 x 11.5 mm")
find(label="Rotate", patience=LOAD)
menu("Emergence Profile", "nextButton")
refused("46")

press("gwMandible", at=TEETH[46])
press(kind="x3DViewWidget", at=(0.217, 0.32))
refused("Tooth 46: The scan shows another shape")
press(kind="x3DViewWidget", at=BODY_36)
refused("belongs to tooth 36")
press(label="Select Marker From Library")
row("lstColumn0", "generic_internal_hex", window="CatalogueWidget")
take("5 x 10 mm")
refused("Tooth 46: The scan shows another shape")
press(kind="x3DViewWidget", at=BODY_46)
refused("Tooth 46: The scan shows another shape")
press(label="Any Implant")
press(kind="x3DViewWidget", at=BODY_46)
take("4.5 x 11.5 mm")
find(label="Rotate", patience=LOAD)
press(label="Rotate")
press(label="Select Marker From Library")  # for both teeth
row("lstColumn3", "5 x 10 mm", window="CatalogueWidget")
press("btnPrev", window="CatalogueWidget")
picture("implants-2-both")
take("5 x 10 mm")  # the scan bodies look as before
for _ in range(4):
    press(label="Undo")
gone(label="Rotate")
press(label="Redo")
find(label="Rotate", patience=LOAD)
picture("implants-3-found")

go_on_later("Implants", "Scan Bodies")
press(label="Fit By Widget")
drag(kind="x3DViewWidget", start=(0.779, 0.43), end=(0.785, 0.435))
press(label="Best Fit")
press(label="Fit By Brush")
drag(kind="x3DViewWidget", start=(0.74, 0.437), end=(0.785, 0.437))
press(label="Best Fit")
refused("The scan doesn't show how the scan body is turned")  # the flat side wasn't painted
for height in (0.425, 0.449):
    drag(kind="x3DViewWidget", start=(0.74, height), end=(0.785, height))
press(label="Best Fit")
picture("implants-4-by-brush")
press("btnOk", window="MeshRegistrationErrorWidget")
go_on("Edit Emergence Profile", way="Emergence Profile")
picture("implants-5-profiles")
