"""Two scans with their colours lie on the CT. One is moved, turned and mirrored by its handles, and the mirroring is
undone. Another session has them to the bit, and keeps what it doesn't know in a project."""
import hashlib
import xml.etree.ElementTree as xml
from pathlib import Path

from driving import *
from driving.designs import *
from driving.studies import *

SPACE = dict(kind="x3DViewWidget")
UNKNOWN = {b"MeshLabel": b"HologramLabel", b"ModelReconstruction": b"HologramDesign"}
home = Path.home()


def on(x, y):
    """A pixel of the screen, as a place in the space view."""
    view = find(**SPACE)["rect"]
    return (x - view["x"]) / view["w"], (y - view["y"]) / view["h"]


def files(name):
    """Of the CAD part of a project: its description, and its blocks, which end with a hash of the description."""
    return [next(home.rglob(f"{name}.{ending}")) for ending in ("qvpr", "qvbd")]


def saved(name):
    """What a new project holds of the scans."""
    save_project(name)
    description, blocks = (file.read_bytes() for file in files(name))
    objects = xml.tostring(xml.fromstring(description).find("VisualObjects"))
    return xml.canonicalize(objects), blocks.replace(digest(description), b"")


def digest(description):
    return hashlib.sha256(description).hexdigest().encode()


def rename(name, tags):
    """Gives elements of a project other names, as if another version had written them."""
    description, blocks = files(name)
    old = new = description.read_bytes()
    for tag, other in tags.items():
        assert tag in new, f"{name} has no {tag}"
        new = new.replace(tag, other)
    description.write_bytes(new)
    blocks.write_bytes(blocks.read_bytes().replace(digest(old), digest(new)))


def open_again():
    """The newest project, in another session."""
    restart()
    open_project()
    press(label="CAD Project")


phantom("scan", home / "lower.ply", "--triangles", "60000")
phantom("scan", home / "upper.obj", "--jaw", "upper", "--triangles", "60000")
open_study(size="100", spacing="1.2")
press(label="CAD Project")
press(label="Cancel", window="AddNewReconstructionWidget")
press("prevButton")
for scan in ("lower.ply", "upper.obj"):
    file_dialog(home / scan)
    press("btnImportFromFile")
    wait_for("btnImportFromFile", patience=LOAD)
imported = saved("Imported")

press(**SPACE, at=on(550, 370), button="R")
menu("Tools > Transform")
drag(**SPACE, start=on(954, 415), end=on(980, 415))  # a cone
drag(**SPACE, start=on(904, 560), end=on(875, 588))  # a ring
picture("handles-1-turned")
press("btnToolClose")
placed = saved("Placed")
assert placed != imported

press(**SPACE, at=on(750, 480), button="R")
menu("Tools > Mirror")
press("Apply")
picture("handles-2-mirrored")
assert saved("Mirrored") != placed
press(label="Undo")
assert saved("Undone") == placed

open_again()
press(label="Cancel", window="AddNewReconstructionWidget")
picture("handles-3-again")
assert saved("Again") == placed

press("btnAddReconstruction")
begin("Model")
at_step("Model Edit")
press("prevButton")
designed = saved("Designed")
rename("Designed", UNKNOWN)
open_again()
picture("handles-4-unknown")
save_project("Kept")
rename("Kept", {other: tag for tag, other in UNKNOWN.items()})
open_again()
picture("handles-5-known")
assert saved("Known") == designed
press("nextButton")
at_step("Model Edit")
