"""A provisional on implants that were loaded at once gets a bar that reinforces it, and is cut back for veneers. It keeps
its fit, the ways to its screws and what covers the bar. What was written is measured."""
import json
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = open_waxup()
press(label="CAD Project")
begin("Parametric Provisional Waxup Post-Surgery", 35, 37, pontics=[36], cmbWaxup="Anatomy 2")
at_step("Register Scan Abutment")
register_bodies({35: (887, 440), 37: (928, 284)}, implant="4 x 11.5 mm")
go_on("Margin Lines", way="Reinforcing Bar")
picture("provisional-1-margins")
go_on("Pillar Construction", way="Regular Bar")
go_on("Bar Construction")
go_on("Bar Modelation")
go_on("Free Form Modeling")
go_on("Cut Options", way="Next Step")
picture("provisional-2-bar")
go_on("Blockout")
press(label="Anticipate Milling")  # that takes long
go_on("Waxup Volume")
press(label="Generate Waxup Volume")
find(label="Delete Waxup Volume", patience=LOAD)
go_on("Modelation")
menu("Fully Anatomical", "nextButton")
find("errorLbl", window="showWarningDialog", says="Do you want to anticipate minimal thickness?")
press(label="Yes", window="showWarningDialog")
at_step("Free Form Modeling")
picture("provisional-3-whole")
write_files("whole.stl", 2, "btnExportMetadata")
press("prevButton")
at_step("Modelation")
go_on("Shrink", way="Reduced/Shrink Crowns")
press(label="Shrink Selected")
find("lblShrink", says="Tooth 35: cut back by 0.80 mm", patience=LOAD)
picture("provisional-4-shrink")
go_on("Free Form Modeling")
picture("provisional-5-reduced")
write_files("reduced.stl", 2, "btnExportMetadata")

whole, reduced = (triangles(home / f"{name}_35-37.stl") for name in ("whole", "reduced"))
check_solid(reduced, 100, 0.9 * check_solid(whole, 300, 4000))
for implant in json.loads(phantom("truth", *patient))["implants"]:
    for body in (whole, reduced):
        ways = (hit(implant["platform"], implant["axis"], one) for one in body)
        assert not any(way and way > 0 for way in ways), f"the screw of {implant['fdi']} has no way"
