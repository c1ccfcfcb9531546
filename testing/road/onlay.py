"""A tooth that lost two cusps gets an onlay, from four clicks on its margin to the file that is milled. That is measured
here against the margin as it was made."""
import json
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
PATIENT = ["--onlays", "26"]

for jaw in ("lower", "upper"):
    phantom("scan", home / f"{jaw}.stl", "--jaw", jaw, "--triangles", "150000", *PATIENT)
open_study()
import_scan(home / "lower.stl")
import_scan(home / "upper.stl", beside=True)
press(label="CAD Project")
begin("Inlay/Onlay/Veneer/Richmond", 26)
at_step("Margin Lines")
click((913, 485), (955, 439), (981, 487), (960, 521))
picture("onlay-1-margin")
for step in ("Inside Parts", "Teeth Placement", "Modelation"):
    go_on(step)
go_on("Free Form Modeling", way="Fully Anatomical")
picture("onlay-2-finished")
write_files("onlay.stl", 1, label="Export STL")

(margin,) = (one["line"] for one in json.loads(phantom("truth", *PATIENT))["margins"])
onlay = triangles(home / "onlay_26.stl")
check_solid(onlay, 100, 200)
corners = {corner for triangle in onlay for corner in triangle}
open_by = max(min(math.dist(place, corner) for corner in corners) for place in margin[::8])
assert open_by < 0.15, f"the onlay ends {open_by:.2f} mm beside its margin"
