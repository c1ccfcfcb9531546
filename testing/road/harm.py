"""What a wrong click, a turned CT or a later change does to a plan is told wherever the plan leaves the program."""
import subprocess
from pathlib import Path

import driving
from driving import *
from driving.designs import *
from driving.studies import *

home = Path.home()
chart, right, left = "implantWizardTeethView", (0.228, 0.417), (0.772, 0.417)
CHECKED = "Checked for collisions: implants, pins and sleeves. Not checked: nerves, roots and bone."


def place_implant(tooth):
    press(chart, at=tooth)
    press("btnApply", window="ImplantLibrary")
    gone("ImplantLibrary")


def coordinates(name):
    """What a navigation system gets."""
    file_dialog(home / name)
    press(label="Export")
    press("btnExportCoordinates")
    wait_for("btnExportCoordinates")
    return (home / name).read_text()


def report(name):
    file = Path(driving.program.pictures, name).absolute()
    press(label="Report")
    file_dialog(file)
    press("okButton", window="implantReportAdvanced")
    gone("implantReportAdvanced", patience=LOAD)
    return subprocess.run(["pdftotext", file, "-"], check=True, stdout=subprocess.PIPE, text=True).stdout


# A library that nobody can read doesn't shut anybody out.
phantom("scan", home / "lower.stl", "--triangles", "60000")
import_study(size="230x200x190", spacing="0.5")
library = next(home.rglob("options.ini")).parent / "local_teeth_libraries/deep"
library.mkdir(parents=True)
(library / "meta_data.xml").write_text("<a>" * 30000 + "</a>" * 30000)
press("openSeriesButton")
wait_for("frmMainForm", patience=LOAD)

draw_lower_arch()
import_scan(home / "lower.stl")
for page in ("Tools", "Segmentation", "Objects"):
    press(label=page)
    picture(f"harm-1-{page}")
press(label="Implants")
place_implant(left)
place_implant(right)
picture("harm-2-implants")

press(label="Nerve")
press("btnAddRightNerve")
picture("harm-3-nerve")
for place in ((0.71, 0.595), (0.70, 0.6), (0.73, 0.605)):
    press(kind="xViewWidgetCPR", at=place)
wrong = "A point of this right nerve lies on the patient's left side."
assert wrong in text("warningText")
press("btnFinishDrawing")
picture("harm-3-wrong-side")
assert wrong in text("warningText")

save_project("Harm")
assert CHECKED in " ".join(report("harm.pdf").split())
before = coordinates("before.txt")
press("customReportBtn")
press("addImagesBtn")
menu("Add To Report", kind="xViewWidget3D", button="R")
press("addImagesBtn")

press(label="Surgical Guide")
wait_for(label="Generate Undercut", patience=LOAD)
press("nextButton")
wait_for(label="Create Guide", patience=LOAD)
press(label="Assisted Guide Generation")
find(label="Delete Guide", patience=LOAD)
press("nextButton")
find("btnExportGuide", patience=LOAD)
press(label="Implants")
press(chart, at=left)
wheel("edtSleeveHeight", -3)
assert text("edtSleeveHeight") == "9.00 mm"
type("edtSleeveHeight", "12")
key("Return")
press(label="Export")
press("btnExportGuide")
picture("harm-4-old-guide")
assert "36" in text("errorLbl", window="showWarningDialog")
press("cancelButton", window="showWarningDialog")
press("customReportBtn")
picture("harm-5-old-picture")

press(label="Images")
press("btnRotateAxial90Plus")
press("okButton", window="showWarningDialog")  # the guide stays
picture("harm-6-turned")
assert coordinates("turned.txt") == before, "the plan has left its CT"
