"""The steps that the roads through the CAD module share."""
import time
from pathlib import Path

from driving import choose, exists, file_dialog, find, menu, picture, press, row, wait_for

from .studies import LOAD, import_scan, open_project, open_study, phantom, restart, save_project

__all__ = ["TEETH", "at_step", "begin", "click", "go_on", "go_on_later", "make_guide", "open_waxup"]
__all__ += ["register_bodies", "write_files"]

# The buttons that lead to those that have several ways, or another name on their button.
WAYS = {
    "Crown & Bridge From Library": ("RD_CROWN_BRIDGE", "HybridReconstruction"),
    "Crown & Bridge From Waxup": ("RD_CROWN_BRIDGE", "HybridWaxupReconstruction"),
    "Crowns": ("RD_CROWN_BRIDGE", "CrownBridgeReconstruction"),
    "Stumps Waxup": ("RD_CROWN_BRIDGE", "CrownBridgeWaxupReconstruction"),
    "Inlay/Onlay/Veneer/Richmond": ("RD_CROWN_BRIDGE", "InlayOnlayReconstruction"),
    "Custom Abutment": ("RD_CROWN_BRIDGE", "CustomAbutmentReconstruction"),
    "Dravik Abutment": ("RD_CROWN_BRIDGE", "DravikAbutmentReconstruction"),
    "Scanned TiBase Waxup": ("RD_CROWN_BRIDGE", "WaxupBridgeReconstruction"),
    "Scan Abutment Teeth Library": ("RD_CROWN_BRIDGE", "ScanAbutmentReconstruction"),
    "Scan Abutment Waxup": ("RD_CROWN_BRIDGE", "ScanAbutmentWaxupReconstruction"),
    "Tessaly Evolution": ("RD_CROWN_BRIDGE", "TessalyEvolutionReconstruction"),
    "Shell Teeth Library": ("RD_CROWN_BRIDGE", "CrownBridgeShellReconstruction"),
    "Shell Waxup": ("RD_CROWN_BRIDGE", "WaxupBridgeShellReconstruction"),
    "Egg Shell Pre-Op": ("RD_PRE_OP", "EggShellPreOpReconstruction"),
    "Thimble Pre-Op": ("RD_PRE_OP", "ThimblePreOpReconstruction"),
    "Mock-up/Snap-On/Digital Waxup": ("RD_CROWN_BRIDGE", "DigitalWaxupReconstruction"),
    "Manual Implant Waxup": ("RD_IL_PROVISIONAL", "WaxupBridgeILWithoutBarReconstruction"),
    "Parametric Provisional Waxup Pre-Surgery": ("RD_IL_PROVISIONAL", "ILProvisionalReconstruction"),
    "Healing Abutment + Egg Shell": ("RD_IL_PROVISIONAL", "EggShellReconstruction"),
    "Healing Abutment + Egg Shell Waxup": ("RD_IL_PROVISIONAL", "EggShellWaxupReconstruction"),
    "Scan Abutment Bar": ("RD_BAR", "BarScanAbutmentReconstruction"),
    "Scanned TiBase Bar": ("RD_BAR", "BarCustomAbutmentReconstruction"),
    "Locator Overdenture": ("RD_BAR", "ScanAbutmentLocatorWaxupReconstruction"),
    "Overdenture On Scanned Structure": ("RD_BAR", "ScannedStructureReconstruction"),
    "Parametric Provisional Waxup Post-Surgery": ("RD_IL_PROVISIONAL", "ScanAbutmentImplantWaxupReconstruction"),
    "Model Builder": ("RD_MODEL_BUILDER",),
}
TEETH = {26: (0.79, 0.6), 35: (0.714, 0.544), 36: (0.755, 0.4), 37: (0.79, 0.265), 46: (0.25, 0.4)}  # on the chart
TEETH |= {31: (0.53, 0.81), 32: (0.58, 0.79), 33: (0.62, 0.74), 34: (0.67, 0.64)}
TEETH |= {41: (0.46, 0.81), 42: (0.41, 0.79), 43: (0.36, 0.74), 44: (0.32, 0.64), 45: (0.28, 0.54)}


def make_guide():
    """A surgical guide for all implants of the plan, as the program proposes it."""
    press(label="Surgical Guide")
    wait_for(label="Generate Undercut", patience=LOAD)
    press("nextButton")
    wait_for(label="Create Guide", patience=LOAD)
    press(label="Assisted Guide Generation")
    find(label="Delete Guide", patience=LOAD)


def open_waxup():
    """A patient with implants at 35 and 37, his scan "Anatomy", and the waxup "Anatomy 2" of what they are to carry.
    Returns what the phantom calls him."""
    home = Path.home()
    patient = ["--implants", "35,37", "--without", "18,28,38,48,24,35,36,37"]
    phantom("scan", home / "lower.stl", "--triangles", "80000", *patient)
    phantom("waxup", home / "wax.stl", "--teeth", "35,36,37", "--triangles", "20000", *patient)
    open_study(*patient, size="100", spacing="1.2")
    import_scan(home / "lower.stl")
    import_scan(home / "wax.stl", beside=True)
    return patient


def register_bodies(bodies, implant="4 x 11.5 mm bridge"):
    """Clicks on the lower jaw's scan bodies, the first of which is asked for already. All stand on the same implant."""
    for number, (tooth, place) in enumerate(bodies.items()):
        if number:
            press("gwMandible", at=TEETH[tooth])
        click(place)
        if not number:
            row("lstColumn3", implant, window="CatalogueWidget")
            press("okButton", window="CatalogueWidget")
        find(label="Rotate", patience=LOAD)


def begin(design, *teeth, pontics=(), **scans):
    """Answers the dialog for new designs; `scans` are chosen by the names of their lists."""
    dialog = dict(window="AddNewReconstructionWidget")
    for button in WAYS.get(design, ()):
        press(button, **dialog)
    if design not in WAYS:
        press(label=design, **dialog)
    for tooth in teeth:
        press("gwMandible" if tooth > 30 else "gwMaxilla", at=TEETH[tooth], **dialog)
    if pontics:
        press("btnPontic", **dialog)
    for tooth in pontics:
        press("gwMandible", at=TEETH[tooth], **dialog)
    for name, scan in scans.items():
        choose(name, scan, **dialog)
    picture(f"choice-{design.partition('/')[0]}")
    press("okButton", **dialog)


def at_step(title):
    """Waits for it."""
    find("lblTitle", says=title, patience=LOAD)


def click(*places):
    """In the space view, in pixels of the screen."""
    view = find(kind="x3DViewWidget")["rect"]
    for x, y in places:
        press(kind="x3DViewWidget", at=((x - view["x"]) / view["w"], (y - view["y"]) / view["h"]))


def go_on(title, way=None, answer=None):
    """To the next step. Where there are several ways, one has to be named."""
    if way:
        menu(way, "nextButton")
    else:
        press("nextButton")
    if answer:
        press(label=answer, window="showWarningDialog")
    _take_markers_out(title)
    at_step(title)


def _take_markers_out(title):
    """Scan bodies that the scan shows may be asked about."""
    question, end = "TessalyDecodingExportTypeWidget", time.monotonic() + LOAD
    while time.monotonic() < end and not exists("showWarningDialog"):
        if exists(question):
            picture("markers-out")
            return press("okButton", window=question)
        if (step := exists("lblTitle")) and step["text"] == title:
            return None
        time.sleep(0.05)
    return None


def go_on_later(project, title):
    """Saves the project and opens it in another session, in which the design is at the same step."""
    save_project(project)
    restart()
    open_project()
    press(label="CAD Project")
    at_step(title)


def write_files(name, count, button=None, **which):
    """Presses the button that writes so many files to the home folder. Prints what the review before finds wrong."""
    done, end = f"{count} files written to {Path.home()}", time.monotonic() + LOAD
    file_dialog(Path.home() / name)
    press(button, **which)
    while time.monotonic() < end and len([*Path.home().glob(Path(name).stem + "_*")]) < count:
        if question := exists("errorLbl", window="showWarningDialog"):
            print(question["text"])
            press(label="Yes", window="showWarningDialog")
        time.sleep(0.05)
    wait_for(label=done)
