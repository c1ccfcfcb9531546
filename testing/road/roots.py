"""The teeth of a jaw are found without a click, with their own numbers: with their roots in the CT, from where they go
into a setup, and on a scan, where their crowns come out closed."""
import json
from pathlib import Path

import driving
from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
if not (Path(driving.program.process.args[0]).resolve().parents[1] / "lib/libonnxruntime.so.1").exists():
    raise SystemExit
phantom("scan", home / "lower.stl", "--triangles", "60000")
lower = [tooth["fdi"] for tooth in json.loads(phantom("truth"))["teeth"] if tooth["fdi"] > 30]
open_study(size="230x200x190", spacing="0.5")
import_scan(home / "lower.stl")

press(label="CAD Project")
press(label="Teeth From CT", window="AddNewReconstructionWidget")
at_step("Tooth Segmentation")
press("btnAutomaticSegmentation")
gone("findingProgress", patience=240)
press("gwLowerJaw", at=(0.19, 0.27), keys="alt")
press("cadViewCoronal", at=(0.335, 0.63))  # the tooth that has just gone
gone("findingProgress", patience=240)
picture("roots-1-ct")
go_on("Free Form Modeling")
press(label="Finalize")
press(label="Add Reconstruction", patience=LOAD)
begin("Teeth Setup")
at_step("Set Teeth Markers")
go_on("Tooth Segmentation", way="Tooth Segmentation")
go_on("Free Form Modeling")
go_on("Teeth Setup")
picture("roots-2-setup")
press(label="Finalize")
press(label="Add Reconstruction", patience=LOAD)

begin("Crowns From STL")
at_step("Crown Segmentation")
press(label="Automatic Segmentation")
find(label="Undo", enabled=True, patience=LOAD)
picture("roots-3-scan")
go_on("Edit Crown Segmentation")
go_on("Edit Segmented Crowns")
write_files("crowns.stl", len(lower), "btnExportCrowns")
files = sorted(path.name for path in home.glob("*.stl"))
assert all(any(str(tooth) in name for name in files) for tooth in lower), f"{lower} aren't {files}"
