"""A technician unites two bodies in the sandbox and joins them with a lid by connectors. The work is left for another
session before it is finished. The files are measured here."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()


def block(name, low, high):
    return write_block(home / f"{name}.stl", low, high)


def bring(file):
    file_dialog(file)
    press("btnImportFromFile")


def export(name, at):
    """The object that is seen there."""
    file_dialog(home / name)
    press(kind="x3DViewWidget", at=at, button="R")
    menu("Export > Export To STL")
    press(label="No", window="showWarningDialog")
    find("btnBoolean")
    return triangles(home / name)


open_study(size="120", spacing="1")
press(label="CAD Project")
press(label="SandBox", window="AddNewReconstructionWidget")
at_step("SandBox™")
bring(block("plate", (-20, 30, 0), (20, 50, 6)))
bring(block("post", (-4, 36, 3), (4, 44, 8)))
press("btnBoolean")
at_step("Boolean Operations")
press(label="Apply")
go_on("SandBox™")
bring(block("lid", (-20, 30, 10), (20, 50, 16)))
press("btnAddConnectors")
press("okButton", window="SelectMultipleObjectsWidget")
at_step("Define Connectors")
drag(kind="x3DViewWidget", start=(0.9, 0.9), end=(0.9, 0.58))  # from the front
press(label="Add Connector")
row("lstColumn1", "Pin Large", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
press(kind="x3DViewWidget", at=(0.3, 0.5))
press(label="Duplicate Last Connector")
press(kind="x3DViewWidget", at=(0.7, 0.5))
picture("sandbox-1-connectors")
go_on("Merge Connectors")
go_on_later("sandbox", "Merge Connectors")
go_on("SandBox™")
picture("sandbox-2-merged")
below, above = export("below.stl", (0.5, 0.6)), export("above.stl", (0.5, 0.4))
plate, post, lid = 40 * 20 * 6, 8 * 8 * 2, 40 * 20 * 6
check_solid(below, plate + post + 10, plate + post + 200)  # with the pins
check_solid(above, lid + 50, lid + 400)  # with their sleeves
