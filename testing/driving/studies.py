"""The steps that most roads through the program begin and end with, on a patient that the phantom makes."""
import subprocess
from pathlib import Path

import driving
from driving import file_dialog, gone, press, type, wait_for

from .program import Program

__all__ = ["LOAD", "draw_lower_arch", "import_scan", "import_study", "leave", "open_project", "open_study", "phantom"]
__all__ += ["restart", "save_project"]

LOAD = 60  # patience for what reads or writes a whole study


def phantom(*arguments):
    """What the phantom prints; files it writes."""
    tool = Path(driving.program.process.args[0]).with_name("quvero_phantom")
    return subprocess.run([tool, *arguments], check=True, stdout=subprocess.PIPE).stdout


def import_study(*patient, size="160", spacing="0.75"):
    """Puts a CT into the patient list."""
    folder = Path.home() / "ct"
    phantom("dicom", folder, "--size", size, "--spacing", spacing, *patient)
    file_dialog(folder)
    press("importFolderButton")
    wait_for("openSeriesButton", patience=LOAD)


def open_study(*patient, **ct):
    """Imports a CT and opens it in a planning window."""
    import_study(*patient, **ct)
    press("openSeriesButton")
    wait_for("frmMainForm", patience=LOAD)


def draw_lower_arch():
    """The panoramic curve, in a CT of 230 x 200 x 190 mm."""
    press(label="Pano")
    press(label="Mandible", window="showWarningDialog")
    gone("showWarningDialog")
    for x, y in ((0.23, 0.52), (0.27, 0.38), (0.34, 0.27), (0.5, 0.18), (0.66, 0.27), (0.73, 0.38), (0.77, 0.52)):
        press(kind="xViewWidget2D", at=(x, y))


def import_scan(file, beside=False, instead=False):
    """Takes a surface scan into the plan, where its file has it. One that is there stays beside it or goes."""
    press(label="Import Data")
    press("importObjectBtn")
    press("keepOriginalBtn", window="objectImportWidget")
    file_dialog(file)
    press("okButton", window="objectImportWidget")
    if beside or instead:
        press(label="Yes" if instead else "No", window="showWarningDialog", patience=LOAD)
    wait_for("btnFilter", patience=LOAD)


def save_project(name):
    press("saveProjectButton")
    type("projectNameLbl", name)
    press("okButton", window="saveProjectNameDialog")
    gone("saveProjectNameDialog", patience=LOAD)


def leave():
    press(label="Exit")
    gone(window="frmMainForm", patience=LOAD)


def open_project():
    """The first of the patient's."""
    wait_for(label="Projects", patience=LOAD)
    press(label="Projects")
    press(label="Open")
    wait_for("frmMainForm", patience=LOAD)


def restart():
    """Ends the program and starts it again."""
    old = driving.program
    old.end()
    driving.program = Program(old.process.args[:-1], old.pictures)
    return driving.program
