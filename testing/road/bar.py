"""A bar on four implants, of which the last ones lean back, gets other cross-sections at two of its points. The next day
it is written, and measured."""
import json
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--edentulous", "--implants", "33,36,43,46", "--leans", "0,12,0,12"]
bodies = {33: (843, 548), 36: (919, 365), 43: (650, 552), 46: (572, 365)}
editor = dict(window="EditCrossSectionWidget")

phantom("scan", home / "lower.stl", "--triangles", "120000", *patient)
open_study(*patient, size="60", spacing="2")
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Scan Abutment Bar", *bodies)
at_step("Scan Bodies")
register_bodies(bodies)
go_on("Edit Emergence Profile", way="Emergence Profile")
go_on("Abutments", way="Custom/Robotic Abutments")
go_on("Bar Construction")

press(label="Edit Cross-Sections")
press("btnNextSection", **editor)
press("btnNextSection", **editor)
press("btnCircle", **editor)
press("btnNextSection", **editor)
press("btnCircle", **editor)
press("btnPrevSection", **editor)
assert text("lblSectionNavigation", **editor) == "3 / 6"
assert find("btnCircle", **editor)["checked"]
press("okButton", **editor)
gone("lblSectionNavigation", **editor)
go_on("Bar Modelation")
go_on_later("bar", "Bar Modelation")
go_on("Free Form Modeling")
picture("bar")
write_files("made.stl", 1, label="Export STL")

bar = triangles(home / "made_36-46_bar.stl")
check_solid(bar, 1000, 2000)
for implant in json.loads(phantom("truth", *patient))["implants"]:
    check_shoulder(bar, implant)
