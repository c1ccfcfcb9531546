"""A bridge on two implants, modelled in wax, is screwed on in one body, and then split into a bar and what goes over it.
What was written is measured."""
import json
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = open_waxup()
press(label="CAD Project")
begin("Crown & Bridge From Waxup", 35, 37, pontics=[36], cmbWaxup="Anatomy 2")
at_step("Teeth Assignment")
press("gwMandible", at=TEETH[35])
press("gwMandible", at=TEETH[37], keys="ctrl")
menu("Implant Scan Body Occlusal Screw", "gwMandible", button="R", at=TEETH[37])
picture("hybrid-1-teeth")
go_on("Register Scan Abutment", answer="Yes")
click((887, 440))
row("lstColumn3", "4 x 11.5 mm", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
find(label="Rotate", patience=LOAD)
press("gwMandible", at=TEETH[37])
click((928, 284))
go_on("Waxup Edit", way="Waxup")
go_on("Bottom Margin")
go_on("Modelation", way="Modelation")
go_on("Screw Access")
go_on("Free Form Modeling", way="Fully Anatomical")
picture("hybrid-2-bridge")
write_files("made.stl", 2, "btnExportMetadata")
press(label="All-Teeth Actions")
press(label="Modify Options")
press("btnReviewAction", label="Modify Reconstruction Types")
at_step("Teeth Assignment")
press("btnApplyChanges")  # leads on to where the bridge stands as it was left
at_step("Free Form Modeling")
write_files("again.stl", 2, "btnExportMetadata")
press("prevButton")
at_step("Screw Access")
go_on("Split Bar Margin", way="Split Bar")
picture("hybrid-3-margin")
go_on("Insert Direction")
go_on("Split Bar")
picture("hybrid-4-shape")
go_on("Free Form Modeling")
picture("hybrid-5-bar")
write_files("bar.stl", 1, "btnExportBars")
go_on("Overdenture Direction", way="Overdenture")
go_on("Blockout")
press(label="Anticipate Milling")  # that takes long
press("nextButton")
find("errorLbl", window="showWarningDialog", says="Do you want to anticipate minimal thickness?")
press(label="Yes", window="showWarningDialog")
at_step("Waxup Modelation")
picture("hybrid-6-waxup")
press("nextButton")
press(label="Yes", window="showWarningDialog", patience=LOAD)  # the bar comes out of it at 37
at_step("Free Form Modeling")
picture("hybrid-7-over")
write_files("over.stl", 2, "btnExportMetadata")

whole = triangles(home / "made_35-37.stl")
bar = triangles(home / "bar_35-37_bar.stl")
check_solid(whole, 300, 4000)
assert triangles(home / "again_35-37.stl") == whole
check_solid(bar, 100, 3000)
check_solid(triangles(home / "over_35-37.stl"), 100, 4000)
for implant in json.loads(phantom("truth", *patient))["implants"]:
    for body in (whole, bar):
        ways = (hit(implant["platform"], implant["axis"], one) for one in body)
        assert not any(way and way > 0 for way in ways), f"the screw of {implant['fdi']} has no way"
