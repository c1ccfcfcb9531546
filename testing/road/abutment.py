"""An implant gets a custom abutment, that a crown, which is cut back, and that a pressed layer, from the click on the scan
body to the files. Half of it is done in another session. What was written is measured here."""
import json
import math
from pathlib import Path
from xml.etree import ElementTree

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--implants", "46"]

phantom("scan", home / "lower.stl", "--triangles", "150000", *patient)
open_study(*patient)
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Custom Abutment", 46)
at_step("Scan Bodies")
click((577, 372))
row("lstColumn3", "4 x 11.5 mm", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
find(label="Rotate", patience=LOAD)
picture("abutment-1-scan-body")
go_on("Edit Emergence Profile", way="Emergence Profile")
picture("abutment-2-profile")
go_on("Abutments", way="Custom/Robotic Abutments")
type(None, "0.9", label="0.8", kind="QDoubleSpinBox")  # shrink value
key("Return")
choose(None, "Titanium With Nitride Coating", label="Titanium")
press(label="Apply")
press(label="Undo")
press(label="Redo")
press(label="Abutment Notch")
for place in ((708, 440), (785, 462)):
    press(label="Add Notch")
    click(place)
picture("abutment-3-shape")
go_on_later("Abutment", "Abutments")
go_on("Free Form Modeling")
picture("abutment-4-finished")
press("nextButton")
for step in ("Inside Parts", "Teeth Placement", "Modelation"):
    at_step(step)
    if step != "Modelation":
        press("nextButton")
picture("abutment-5-channel")
go_on("Shrink", way="Reduced/Shrink Crowns")
go_on("Free Form Modeling")
picture("abutment-6-cut")
go_on("Blockout", way="Overpress")
press(label="Create Blockout")
go_on("Modelation")
go_on("Free Form Modeling")
press("nextButton")
find("btnExportAbutmentMetadata", patience=LOAD)
picture("abutment-7-layer")
write_files("made.stl", 4, "btnExportAbutmentMetadata")
press(label="All-Teeth Actions")
press("btnReviewAction", label="Crowns")
find("btnExportCrowns", patience=LOAD)  # their last step, and not the first one of the abutments

implant = json.loads(phantom("truth", *patient))["implants"][0]
abutment, crown = (triangles(home / f"made_46_{name}.stl") for name in ("abutment", "crown"))
check_solid(abutment)
check_solid(crown)
check_solid(triangles(home / "made_46_layer.stl"))
told = ElementTree.parse(home / "made_46_abutment.xml").getroot().find("Teeth/Tooth")
assert math.dist([float(told.findtext(f"AxisScrew/{one}")) for one in "xyz"], implant["axis"]) < 0.002
assert len(told.findall("Notches/Notch/MarginNotch")) == 2 and told.findtext("Material") == "Titanium With Nitride Coating"
platform, axis = implant["platform"], implant["axis"]
assert math.dist([float(told.findtext(f"MatrixImplantGeometry/_3{one}")) for one in range(3)], platform) < 0.02
top = max(dot(sub(point, platform), axis) for one in abutment for point in one)
middles = []
for body, height in ((abutment, top - 0.3), (crown, top + 0.8)):
    start = add(platform, axis, height)
    middles.append(middle_of_hole(body, start, axis))
    away = math.dist(middles[-1], start)
    assert away < 0.05, f"the channel is {away:.3f} mm beside the implant's axis"
way = sub(middles[1], middles[0])
tilt = math.degrees(math.asin(math.hypot(*cross(way, axis)) / math.hypot(*way)))
assert tilt < 0.1, f"the channel is tilted by {tilt:.2f} degrees"
