"""The road of a study as a clinic takes it: from the import through the plan and its report to the deletion."""
import math
import struct
from pathlib import Path

import driving
from driving import *
from driving.studies import *

program = driving.program


def layout(name):
    press("btnChangeLayout")
    press(label=name, window="ChangeLayoutWidget")
    press("button_ok", window="ChangeLayoutWidget")
    gone("ChangeLayoutWidget")


def draw_curve():
    press(label="Pano")
    press(label="Mandible", window="showWarningDialog")
    gone("showWarningDialog")
    axial, coronal = dict(kind="xViewWidget2D"), dict(kind="xViewWidget2D", nth=1)
    drag(**coronal, start=(0.3, 0.5), end=(0.3, 0.66))  # down to the lower jaw
    for x, y in ((0.23, 0.52), (0.27, 0.38), (0.34, 0.27), (0.5, 0.18), (0.66, 0.27), (0.73, 0.38), (0.77, 0.52)):
        press(**axial, at=(x, y))
    picture("3-panorama")


def draw_nerve():
    press(label="Nerve")
    press("btnAddRightNerve")
    for x, y in ((0.1, 0.7), (0.2, 0.72), (0.3, 0.7)):
        press(kind="xViewWidgetCPR", at=(x, y))
    press("btnFinishDrawing")
    picture("4-nerve")


def place_implant():
    press(label="Implants")
    press("implantWizardTeethView", at=(0.228, 0.417))
    picture("5-library")
    press("btnApply", window="ImplantLibrary")
    gone("ImplantLibrary")
    picture("6-implant")


def place_pin():
    press("btnPinPlanning")
    press("pinWizardTeehView", at=(0.493, 0.706))
    picture("7-pin")


def delete_in_tree():
    """The pin, which undo brings back."""
    press("objectsTreeTitle")
    press("treeListWidget", at=(0.3, 3.5 / 8))
    key("Delete", "treeListWidget")
    left = bodies("left")
    press(label="Undo")
    press("treeListWidget", at=(0.3, 7.5 / 8))  # the distance, with its view
    picture("7-tree")
    press("objectsTreeTitle")
    return left


def measure():
    layout("3D + MPR")
    menu("Distance", label="Ruler")
    press(kind="xViewWidget2D", at=(0.3, 0.3))
    press(kind="xViewWidget2D", at=(0.6, 0.5))
    press(label="Undo")
    press(label="Redo")
    picture("2-measured")


def measurements():
    """What the ruler's menu tells about them."""
    press(label="Ruler")
    told = [entry for entry in find(kind="QMenu")["items"] if entry.startswith("Distance 1")]
    key("Escape")
    gone(kind="QMenu")
    return told


def bodies(name):
    """Where the bodies of the plan stand: a box around each, in millimetres."""
    folder = Path(program.pictures, name).absolute()
    assert program.ask("save_data", str(folder)) == "OK"
    boxes = {}
    for file in folder.glob("*.stl"):
        corners = [one[3:12] for one in struct.iter_unpack("<12fH", file.read_bytes()[84:])]
        axes = [[value for corner in corners for value in corner[axis::3]] for axis in range(3)]
        boxes[file.stem] = [limit for values in axes for limit in (min(values), max(values))]
    return boxes


def same(before, after):
    return before.keys() == after.keys() and all(
        math.isclose(a, b, abs_tol=0.05) for body in before for a, b in zip(before[body], after[body])
    )


def take_picture():
    file_dialog(Path.home() / "view.png")
    press(label="Screenshot")


def make_report(file):
    press(label="Report")
    picture("8-report")
    file_dialog(file)
    press("okButton", window="implantReportAdvanced")
    gone("implantReportAdvanced", patience=LOAD)
    assert file.read_bytes().startswith(b"%PDF"), "the report isn't a PDF"


import_study()  # of a patient without the tooth 46
picture("1-patients")
press("openSeriesButton")
wait_for("frmMainForm", patience=LOAD)
assert text("patientNameLbl", window="frmMainForm") == "Sample Patient"
measure()
draw_curve()
draw_nerve()
place_implant()
place_pin()
assert len(delete_in_tree()) == 2
take_picture()
planned, measured = bodies("planned"), measurements()
assert len(planned) == 3 and len(measured) == 1, f"{planned.keys()} and {measured}"

save_project("First plan")
leave()

press(label="Pictures")
wait_for(label="0screenshot.bmp")
picture("9-pictures")
open_project()
picture("10-again")
opened = bodies("opened")
assert same(planned, opened), f"the plan has changed from {planned} to {opened}"
assert measurements() == measured
make_report(Path(program.pictures, "report.pdf").absolute())
leave()

press("deleteStudyButton")
press("okButton", window="showWarningDialog")
wait_for("importFolderButton")
