"""Two scans whose names tell nothing lie anyhow. A new design finds out which jaw each shows, lays them as the patient
stands and chooses the prepared teeth."""
import math
import struct
from pathlib import Path

from driving import *
from driving.designs import *
from driving.studies import *

home = Path.home()


def turned(path, out):
    """The same surface, turned by 130 degrees about a slanted axis."""
    u, c, s = (0.36, 0.48, 0.8), math.cos(math.radians(130)), math.sin(math.radians(130))
    data = bytearray(path.read_bytes())
    for at in range(84, len(data), 50):
        values = list(struct.unpack_from("<12f", data, at))
        for i in range(0, 12, 3):
            p = values[i : i + 3]
            along = sum(a * b for a, b in zip(u, p)) * (1 - c)
            side = (u[1] * p[2] - u[2] * p[1], u[2] * p[0] - u[0] * p[2], u[0] * p[1] - u[1] * p[0])
            values[i : i + 3] = [a * c + b * s + d * along for a, b, d in zip(p, side, u)]
        struct.pack_into("<12f", data, at, *values)
    out.write_bytes(data)


for jaw, name in (("lower", "a"), ("upper", "b")):
    phantom("scan", home / f"{jaw}.stl", "--jaw", jaw, "--triangles", "60000", "--stumps", "14,16,36", "--without", "18,28,38,48,15")
    turned(home / f"{jaw}.stl", home / f"{name}.stl")
open_study(size="100", spacing="1.2")
press(label="CAD Project")
dialog = dict(window="AddNewReconstructionWidget")
for button in ("RD_CROWN_BRIDGE", "CrownBridgeReconstruction"):
    press(button, **dialog)
file_dialog(home / "a.stl", home / "b.stl")
press("btnOkAI", **dialog)
find("lblRecognized", patience=LOAD, **dialog)
assert text("cmbUpperJaw", **dialog) == "b" and text("cmbLowerJaw", **dialog) == "a", "the jaws are mixed up"
picture("recognize-1-found")
press("okButton", **dialog)
at_step("Margin Lines")  # which only prepared teeth have
picture("recognize-2-begun")
