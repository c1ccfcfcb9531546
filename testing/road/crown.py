"""Two prepared teeth get crowns, from the clicks on their margins to the files that are milled. Half of it is done in
another session. What was written is measured here."""
import json
import math
import re
import statistics
from pathlib import Path
from xml.etree import ElementTree

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
GAP = 0.05  # other than at the start


def gaps(scan, crown, tooth):
    """From the walls of the stump outwards to the crown, above the band that fits tightly."""
    near = []
    for middle, normal in places(scan):
        local = sub(middle, tooth["cervix"])
        height = dot(local, tooth["axis"])
        if not 3.2 < height < 8 or math.dist(middle, tooth["cervix"]) > 8:
            continue
        if math.sqrt(max(0, dot(local, local) - height**2)) < tooth["width"] / 2:
            near.append((middle, normal))
    return ways(near, crown)


def cuts(crown, whole, tooth):
    """How far the biting surface was cut back."""
    return ways([(at, out) for at, out in places(crown) if dot(out, tooth["axis"]) > 0.5], whole)


begin_crowns()
trace_35()
menu("Regular Bridge", "nextButton")
assert "37" in text("errorLbl", window="showWarningDialog"), "the tooth without a margin isn't named"
press("okButton", window="showWarningDialog")
trace_37()
press(label="Undo")
press(label="Redo")
picture("crown-1-margins")
go_on("Inside Parts", way="Regular Bridge")
press(label="All Bottoms")
picture("crown-2-inside")
go_on("Teeth Placement")
picture("crown-3-placement")
go_on_later("Crowns", "Teeth Placement")
go_on("Modelation", way="Regular Bridge")
press("btnModifyBottoms")
type("", f"{GAP:.3f}", kind="QDoubleSpinBox", nth=1)
key("Return")
press(label="All Bottoms")
picture("crown-4-model")
go_on("Free Form Modeling", way="Fully Anatomical")
press("ik_smooth")
for _ in range(3):
    drag(kind="x3DViewWidget", start=(0.35, 0.47), end=(0.38, 0.57))  # the inside has to stay
picture("crown-5-finished")
write_files("crown.stl", 4, "btnExportMetadata")
press("prevButton")
go_on("Shrink", way="Reduced/Shrink Crowns")
press(label="Shrink All")
press(label="Define No Shrink Area")
drag(kind="x3DViewWidget", start=(0.35, 0.47), end=(0.38, 0.57))
press(label="Shrink Selected")
picture("crown-6-shrunk")
go_on("Free Form Modeling", way="Shrunk Crowns")
write_files("cut.stl", 2, label="Export STL")
go_on("Blockout", way="Overpress")
press(label="Create Blockout")
picture("crown-7-blockout")
go_on("Modelation")
for grown in re.findall(r"up to ([\d.]+) mm", text("lblRemarks") if exists("lblRemarks") else ""):
    assert float(grown) < 0.5, f"for its layer a crown grew by {grown} mm"
picture("crown-8-room")
go_on("Free Form Modeling")
picture("crown-8-layer")
write_files("layer.stl", 2, label="Export STL")
for step in ("Modelation", "Blockout", "Free Form Modeling"):
    press("prevButton")
    at_step(step)
go_on("Milling Direction", way="Parallelometer Milling")
go_on("Milling Subtraction")
for place in ((0.15, 0.75), (0.4, 0.77), (0.75, 0.75)):  # across 35
    press(kind="x3DViewWidget", at=place)
press(label="Subtract")
assert "35" in text("errorLbl", window="showWarningDialog"), "the wall that is too thin now isn't named"
press("okButton", window="showWarningDialog")
picture("crown-9-milled")
go_on("Free Form Modeling", way="Finalize")
write_files("milled.stl", 2, label="Export STL")

truth = json.loads(phantom("truth", *PATIENT))
scan = triangles(home / "lower.stl")
for tooth in truth["teeth"]:
    if tooth["fdi"] not in (35, 37):
        continue
    crown = triangles(home / f"crown_{tooth['fdi']}.stl")
    told = ElementTree.parse(home / f"crown_{tooth['fdi']}.xml").getroot()
    assert told.findtext(".//Filename") == f"crown_{tooth['fdi']}.stl"
    direction = [float(told.findtext(f"Teeth/Tooth/Axis/{axis}")) for axis in "xyz"]
    assert dot(direction, tooth["axis"]) > 0.98, f"{tooth['fdi']} comes off along {direction}"
    check_solid(crown)
    measured = gaps(scan, crown, tooth)
    told = f"{tooth['fdi']}: {min(measured):.3f} to {max(measured):.3f} mm at {len(measured)} places"
    assert len(measured) > 200 and min(measured) > GAP - 0.01, told
    assert abs(statistics.median(measured) - GAP) < 0.005, told
    cut = triangles(home / f"cut_{tooth['fdi']}.stl")
    left = check_solid(cut)
    layer = triangles(home / f"layer_{tooth['fdi']}.stl")
    share = (check_solid(layer) + left) / check_solid(crown)
    assert 0.9 < share < 1, f"{tooth['fdi']}: cut-back crown and pressed layer are {share:.2f} of the whole"
    over = [(at, out) for at, out in places(cut) if dot(out, tooth["axis"]) > 0.5]
    measured = [way for way in ways(over, layer) if way > -0.5]  # beyond its border the layer is only behind a place
    least, (quarter, half, _) = min(measured), statistics.quantiles(measured)
    told = f"{tooth['fdi']}: the layer is {least:.3f}, {quarter:.3f} and {half:.3f} mm above"
    # Sharp ridges aren't milled into the layer: above them it is farther away.
    assert least > 0.01 and abs(quarter - 0.03) < 0.01 and half < 0.05, told
    if tooth["fdi"] == 35:
        assert check_solid(triangles(home / "milled_35.stl")) < left - 5, "nothing was milled"
    measured = cuts(cut, crown, tooth)
    told = f"{tooth['fdi']}: cut back by {statistics.median(measured):.3f} mm, at most {max(measured):.3f}"
    # Over its stump a premolar is too thin for all of it.
    assert (0.65 if tooth["fdi"] == 35 else 0.78) < statistics.median(measured) < 0.82, told
