"""What a wrong click, a turned CT, a later change, another patient or a crash does to a plan is told wherever the plan
leaves the program, and nothing of it is lost."""
import math
import subprocess
import time
import zlib
from pathlib import Path

import driving
from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
chart, right, left = "implantWizardTeethView", (0.228, 0.417), (0.772, 0.417)
CHECKED = "Checked for collisions: implants, pins and sleeves. Not checked: nerves, roots and bone."
WRONG_SIDE = "A point of this right nerve lies on the patient's left side."


def there(x, y):
    """The view that shows this pixel of the screen, and where in it."""
    for kind in ("xViewWidget3D", "xViewWidget2D"):
        for nth in range(9):
            rect = (exists(kind=kind, nth=nth) or {}).get("rect")
            if rect and 0 <= x - rect["x"] < rect["w"] and 0 <= y - rect["y"] < rect["h"]:
                return dict(kind=kind, nth=nth), ((x - rect["x"]) / rect["w"], (y - rect["y"]) / rect["h"])


def empty_volume(file):
    """Three gigabytes of nothing in three megabytes."""
    packer = zlib.compressobj(9)
    first, more = (packer.compress(bytes(1 << 20)) + packer.flush(zlib.Z_FULL_FLUSH) for _ in range(2))
    head = "NRRD0004\ntype: short\ndimension: 3\nsizes: 1100 1100 1300\nspacings: 0.1 0.1 0.1\nencoding: gzip\n\n"
    file.write_bytes(head.encode() + first + more * 3050 + packer.flush())
    return file


def most_memory():
    """That the program has ever had, in MB."""
    status = Path(f"/proc/{driving.program.process.pid}/status").read_text()
    return int(status.split("VmHWM:")[1].split()[0]) / 1024


def place_implant(tooth):
    press(chart, at=tooth)
    press("btnApply", window="ImplantLibrary")
    gone("ImplantLibrary")


def coordinates(name):
    """What a navigation system gets."""
    file_dialog(home / name)
    press(label="Export")
    press("btnExportCoordinates")
    assert any("copy" in entry for entry in find(kind="QMenu")["items"]), "the copy doesn't know its scan's file"
    menu("In the coordinates of Anatomy")
    wait_for("btnExportCoordinates")
    return (home / name).read_text()


def pdf_text(file):
    words = subprocess.run(["pdftotext", file, "-"], check=True, stdout=subprocess.PIPE, text=True).stdout
    return " ".join(words.split())


def report(name):
    file = Path(driving.program.pictures, name).absolute()
    press(label="Report")
    file_dialog(file)
    press("okButton", window="implantReportAdvanced")
    gone("implantReportAdvanced", patience=LOAD)
    return pdf_text(file)


def in_tree(entry, place):
    """Takes an entry of the menu that an object of the CAD project has."""
    if not exists("treeListWidget"):
        press("objectsTreeTitle")
    menu(entry, "treeListWidget", button="R", at=(0.2, place))


def proposed_type(place):
    in_tree("Export To Planner", place)
    kind = text("cmbObjectType")
    press("cancelButton", window="ExportToPlannerWidget")
    return kind


def export_design(name):
    """The lower model, where the study has it."""
    file_dialog(home / name)
    in_tree("Export > Export To STL", 0.75)
    press(label="No", window="showWarningDialog")
    wait_for("treeListWidget")
    return triangles(home / name)


def colours(left, top, right, bottom):
    """How many pixels of a part of the screen are neither grey nor of the background."""
    screen = driving.program.screen
    shown = screen.grab()
    places = (4 * (y * screen.width + x) for y in range(top, bottom, 3) for x in range(left, right, 3))
    return sum(max(shown[at : at + 3]) - min(shown[at : at + 3]) > 100 for at in places)


# What nobody can read shuts nobody out, and what is nearly nothing takes no memory.
for jaw in ("lower", "upper"):
    phantom("scan", home / f"{jaw}.stl", "--triangles", "60000", "--jaw", jaw)
phantom("dicom", home / "ct/other", "--size", "115x100x95", "--spacing", "1", "--name", "Other", "--id", "2",
        "--series", "2")
import_study(size="230x200x190", spacing="0.5")
library = next(home.rglob("options.ini")).parent / "local_teeth_libraries/deep"
library.mkdir(parents=True)
(library / "meta_data.xml").write_text("<a>" * 30000 + "</a>" * 30000)
press(label="Sample Patient")
file_dialog(empty_volume(home / "empty.nrrd"))
menu("Import DICOM file(s)", label="Import/Create")
picture("harm-1-empty-volume")
press("okButton", window="showWarningDialog")
assert most_memory() < 1000, f"{most_memory():.0f} MB for an empty volume"
press("openSeriesButton")
wait_for("frmMainForm", patience=LOAD)

# Every view tells the sides.
draw_lower_arch()
import_scan(home / "lower.stl")
import_scan(home / "upper.stl", beside=True)
for page in ("Tools", "Segmentation", "Objects"):
    press(label=page)
    picture(f"harm-2-{page}")
view, at = there(735, 350)
menu("Duplicate", button="R", at=at, **view)
press("okButton")

# Only implants are turned together, and one beyond the images isn't safe.
press(label="Implants")
place_implant(left)
place_implant(right)
picture("harm-3-implants")
view, at = there(851, 460)
menu("Set Implant Angle", button="R", at=at, **view)
key("Down", "applyBLAngleTo")
assert text("applyBLAngleTo") == "46"
key("End", "applyBLAngleTo")
assert text("applyBLAngleTo") == "46", "scans aren't turned with implants"
press(label="Close")
press("closeWarning")  # it lies over the lower end of the view
view, at = there(1147, 660)
drag(start=at, end=there(1147, 480)[1], **view)
picture("harm-3-outside")
assert "Outside the images" in text("warningText")
press(label="Undo")

# The panorama stays where it is, and nerves where they are clicked.
press(label="Pano")
press(label="Nerve")
press("btnAddLeftNerve")
for _ in range(3):
    press(kind="xViewWidget2D", at=(0.5, 0.6))
    wheel(kind="xViewWidget2D", notches=8)
assert float(text("labelNerveLenght").removesuffix("mm")) > 5, "points of other sections were moved"
press("btnNerveDelete")
press("btnAddRightNerve")
picture("harm-4-nerve")
for place in ((0.71, 0.595), (0.70, 0.6), (0.73, 0.605)):
    press(kind="xViewWidgetCPR", at=place)
press("btnFinishDrawing")
picture("harm-4-wrong-side")
assert WRONG_SIDE in text("warningText")

save_project("Harm")
told = report("harm.pdf")
assert CHECKED in told and WRONG_SIDE in told
before = coordinates("before.txt")
press("customReportBtn")
press("addImagesBtn")
menu("Add To Report", kind="xViewWidget3D", button="R", at=(0.1, 0.2))
press("addImagesBtn")

make_guide()
press("nextButton")
find("btnExportGuide", patience=LOAD)

# What is made of the scans knows its jaw: from below, an upper one hides nothing.
press(label="CAD Project")
begin("Model")
at_step("Model Edit")
assert (proposed_type(0.75), proposed_type(0.92)) == ("Anatomy", "Antagonist")
press(label="Maxilla")
in_tree("Surface Colors > Undercuts", 0.92)
picture("harm-5-undercuts")
assert not colours(480, 250, 700, 600), "undercuts are measured from the bone"
model = export_design("before.stl")

# A sleeve is moved after its guide was made.
press(label="Implants")
press(chart, at=left)
wheel("edtSleeveHeight", -3)
assert text("edtSleeveHeight") == "9.00 mm"
type("edtSleeveHeight", "12")
key("Return")
press(label="Export")
press("btnExportGuide")
picture("harm-6-old-guide")
assert "36" in text("errorLbl", window="showWarningDialog")
press("cancelButton", window="showWarningDialog")
press("customReportBtn")
picture("harm-6-old-picture")
file_dialog(home / "custom.pdf")
press("saveToPdfBtn")
assert "Outdated. Changed since: 36" in pdf_text(home / "custom.pdf")

# All that leaves the program fits the CT on the disk, however it lies.
press(label="Images")
press("btnRotateAxial90Plus")
press("okButton", window="showWarningDialog")  # the designs stay
picture("harm-7-turned")
assert WRONG_SIDE in text("warningText")
press(label="Implants")
press(chart, at=left)
picture("harm-7-implants")
assert coordinates("turned.txt") == before, "the plan has left its CT"
press(label="CAD Project")
picture("harm-7-design")
assert export_design("turned.stl") == model, "the design has left its CT"

# The next patient begins with nothing of this one.
press(label="Exit")
press(label="No", window="showWarningDialog")
gone(window="frmMainForm", patience=LOAD)
options = next(home.rglob("options.ini"))
options.write_text(options.read_text().replace("[MainSettings]", "[MainSettings]\nAutoSaveInterval=0.0001", 1))
press(label="Other")
press("openSeriesButton")
wait_for("frmMainForm", patience=LOAD)
import_scan(home / "lower.stl")
save_project("Mine")
projects = next(home.rglob("Mine.erp")).parent
earlier = {file.name: file.read_bytes() for file in projects.glob("Mine.*") if file.is_file()}
press(label="CAD Project")
begin("Model")
at_step("Model Edit")
picture("harm-8-other")
while "ProjectName=Mine_autosave" not in options.read_text():
    time.sleep(0.05)
save_project("Mine")

# The program dies while its files are replaced. What was saved is there, and nothing older is offered.
driving.program.process.kill()
driving.program.process.wait()
saved = projects / ".Mine.saved"
(saved / ".replaced").mkdir(parents=True)
for name, content in list(earlier.items())[::2]:
    (projects / name).rename(saved / name)
    (projects / name).write_bytes(content)
driving.program.__init__(driving.program.process.args[:-1], driving.program.pictures)
wait_for("searchInput", patience=LOAD)
picture("harm-9-again")
assert not exists(label="Open it"), "an older plan is offered"
open_project()
press(label="CAD Project")
at_step("Model Edit")
picture("harm-9-design")
