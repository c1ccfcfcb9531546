"""A bridge on two implants, from the clicks on their scan bodies to the files. The edge of its inside is changed, and one
implant is turned from its menu. Half of it is done in another session. What was written is measured here."""
import json
import math
from pathlib import Path
from xml.etree import ElementTree

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--implants", "35,37", "--without", "18,28,38,48,24,35,36,37"]

phantom("scan", home / "lower.stl", "--triangles", "150000", *patient)
open_study(*patient)
import_scan(home / "lower.stl")
press(label="CAD Project")
begin("Scan Abutment Teeth Library", 35, 37, pontics=[36])
at_step("Register Scan Abutment")
click((887, 440))
row("lstColumn3", "4 x 11.5 mm", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
find(label="Rotate", patience=LOAD)
press("gwMandible", at=TEETH[37])
click((928, 284))  # the other one is of the same kind
go_on("Teeth Placement", way="Regular Bridge")
picture("scanabutment-1-placement")
go_on("Bottom Margin")
type(None, "0.2", kind="QDoubleSpinBox", nth=1)  # horizontal
key("Return")
press(label="Apply To All")
picture("scanabutment-2-margins")
go_on("Modelation", way="Modelation")
press(kind="x3DViewWidget", at=(0.45, 0.5), button="R")
menu("Modify > Implant Rotation")
press("Rotate", window="ImplantRotationWidget")
press("closeButton", window="ImplantRotationWidget")
go_on_later("Bridge", "Modelation")
go_on("Screw Access")
go_on("Connectors", way="Fully Anatomical Connectors")
go_on("Free Form Modeling")
picture("scanabutment-3-bridge")
write_files("made.stl", 2, "btnExportMetadata")

body = triangles(home / "made_35-37.stl")
check_solid(body, 300, 4000)
told = ElementTree.parse(home / "made_35-37.xml").getroot().findall("Teeth/Tooth")
assert [one.find("MarginImplantGeometry") is not None for one in told] == [True, False, True]
for implant in json.loads(phantom("truth", *patient))["implants"]:
    start = add(implant["platform"], implant["axis"], 6.5)
    away = math.dist(middle_of_hole(body, start, implant["axis"]), start)
    assert away < 0.05, f"the channel of {implant['fdi']} is {away:.3f} mm beside its implant's axis"
