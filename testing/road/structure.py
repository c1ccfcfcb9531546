"""What goes over a structure that was scanned in the mouth is screwed down through it, where the bridge that was made on
the implants before had its screws. What was written is measured."""
import json
from pathlib import Path

from driving import *
from driving.crowns import trace_35, trace_37
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
phantom("scan", home / "structure.stl", "--triangles", "80000", "--stumps", "35,37", "--without", "18,28,38,48,24,36")
patient = open_waxup()
import_scan(home / "structure.stl", beside=True)
press(label="CAD Project")
begin("Crown & Bridge From Waxup", 35, 37, pontics=[36], cmbWaxup="Anatomy 2")
at_step("Teeth Assignment")
press("gwMandible", at=TEETH[35])
press("gwMandible", at=TEETH[37], keys="ctrl")
menu("Implant Scan Body Occlusal Screw", "gwMandible", button="R", at=TEETH[37])
go_on("Register Scan Abutment", answer="Yes")
register_bodies({35: (887, 440), 37: (928, 284)}, implant="4 x 11.5 mm")
go_on("Waxup Edit", way="Waxup")
go_on("Bottom Margin")
go_on("Modelation", way="Modelation")
go_on("Screw Access")
go_on("Free Form Modeling", way="Fully Anatomical")
go_on("Milling Direction")
go_on("Milling Subtraction")
press("nextButton")
press("nextButton")

press("btnAddReconstruction")
scans = dict(cmbWaxup="Anatomy 2", cmbLowerJaw="Anatomy 3")
begin("Overdenture On Scanned Structure", 35, 37, pontics=[36], **scans)
at_step("Teeth Assignment")
go_on("Margin Lines")
press("gwMandible", at=TEETH[35])
trace_35()
trace_37()
go_on("Waxup Edit", way="Waxup")
go_on("Inside Parts")
go_on("Modelation", way="Modelation")
go_on("Screw Access")
press("btnImportScrewAccess")
press("btnImportScrews")
find("lstObjects", window="ImportScrewAccessWidget")
picture("structure-1-import")
press("okButton", window="ImportScrewAccessWidget")
gone(window="ImportScrewAccessWidget")
press("nextButton", patience=LOAD)
at_step("Screw Access")
picture("structure-2-screws")
go_on("Free Form Modeling", way="Fully Anatomical")
write_files("over.stl", 2, "btnExportMetadata")

over = triangles(home / "over_35-37.stl")
check_solid(over, 300, 4000)
for implant in json.loads(phantom("truth", *patient))["implants"]:
    ways = (hit(implant["platform"], implant["axis"], one) for one in over)
    assert not any(way and way > 0 for way in ways), f"the screw of {implant['fdi']} has no way"
