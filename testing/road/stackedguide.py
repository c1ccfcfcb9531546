"""Guides that stack on a pinned base, for a lower jaw without teeth. Each piece is closed, comes off what it stands on along
its way, and holds sleeves and pins where the plan has them."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
view = dict(kind="x3DViewWidget")

phantom("bone", home / "bone.stl", "--triangles", "30000", "--edentulous")
phantom("waxup", home / "teeth.stl", "--teeth", "46,45,44,43,42,41,31,32,33,34,35,36", "--triangles", "20000", "--open")
open_study("--edentulous", size="230x200x190", spacing="0.5")
draw_lower_arch()
import_scan(home / "bone.stl")
press(label="Implants")
for place in ((0.772, 0.417), (0.228, 0.417), (0.357, 0.765), (0.628, 0.765)):
    press("implantWizardTeethView", at=place)
    press("btnApply", window="ImplantLibrary")
    gone("ImplantLibrary")
press("btnPinPlanning")
for place in ((0.297, 0.62), (0.493, 0.706), (0.695, 0.62)):
    press("pinWizardTeehView", at=place)
    row("pinTypeSelector", "Generic [Imported] / Sleeveless - Long pin")
picture("stackedguide-1-plan")

press(label="Design")
press(label="VeruraZEDOZ™")
press("btnVeruraZEDOZStandard")
at_step("Edit Object")
go_on("Pin Guide Path of Insertion")
go_on("Set Guide Planes")
press(label="Set New Osteotomy Plane")
click((596, 470), (869, 470), (800, 608), (668, 608))
find(label="Set New Osteotomy Plane")
type("", "17.00", kind="QDoubleSpinBox", nth=1)  # down to the pins
key("Return", kind="QDoubleSpinBox", nth=1)
picture("stackedguide-2-planes")
go_on("Create Pin Guide", way="Pin Guide From Blockout")
press(label="Assisted Region Generation")
press(label="Create Guide", patience=LOAD)
find(label="Delete Guide", patience=LOAD)
go_on("Pin Support Design")
for place in ((572, 505), (899, 505)):
    press(label="Add Connector")
    click(place)
    find(label="Add Connector")
picture("stackedguide-3-locks")
go_on("Sleeve Indexing")
go_on("Osteotomy Connector Bar Design")
file_dialog(home / "teeth.stl")
go_on("Prosthesis Edit")
go_on("Margin Lines")
go_on("Slot Construction")
picture("stackedguide-4-channels")
go_on("Carrier Guide Outline", way="Carrier Guide Outline")
outer = (575, 470), (592, 560), (640, 622), (735, 648), (825, 622), (872, 560), (890, 470)
inner = (828, 440), (812, 520), (770, 572), (735, 585), (690, 572), (645, 520), (628, 440)
click(*outer, *inner, outer[0])
go_on("Carrier Guide Modelation")
for cone in ((645, 535), (815, 535)):
    press(label="Add Connecting Cone")
    click(cone)
    find(label="Add Connecting Cone")
picture("stackedguide-5-cones")
go_on("Edit Guides & Add Text", way="Next Step")
press("btnAddText")
click((735, 650))
find("btnRemoveText")
go_on("Export Data")
picture("stackedguide-6-pieces")
write_files("out.stl", 10, "btnExport")
press("nextButton")
find("btnExportManufacturingTools", patience=LOAD)
write_files("plan.stl", 16, "btnExportManufacturingTools")

base, pin_guide, implant_guide, carrier, bone, prosthesis = (
    triangles(home / f"out_{name}.stl")
    for name in ("Fixation_Base", "Pin_Guide", "Osteotomy_Guide", "Carrier_Guide", "Bone_Model", "Prosthesis")
)
for piece in (base, pin_guide, implant_guide, carrier, prosthesis):
    check_solid(piece, least=1000, most=12000)
up = largest_face(base)
check_lifts_off([pin_guide, implant_guide, carrier], base, up, beside=0.08)
check_lifts_off([base, implant_guide, carrier], bone, up)
check_lifts_off([prosthesis], carrier, up, beside=0.08)
sleeves = [one for one in bodies(triangles(home / "plan_Sleeves.stl")) if len(one) > 1000]  # those of pins are plain
pins = [*bodies(triangles(home / "plan_Pins.stl"))]
assert (len(sleeves), len(pins)) == (4, 3)
for guide, parts in ((implant_guide, sleeves), (base, pins)):
    for part in parts:
        check_bore(guide, part)
