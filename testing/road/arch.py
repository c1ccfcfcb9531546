"""A whole arch, modelled in wax with its gum, is screwed onto four implants, of which the last ones lean back. What was
written is measured."""
import json
import math
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

home = Path.home()
patient = ["--edentulous", "--implants", "33,36,43,46", "--leans", "0,12,0,12"]
pontics = [45, 44, 42, 41, 31, 32, 34, 35]
bodies = {33: (843, 548), 36: (919, 365), 43: (650, 552), 46: (572, 365)}

phantom("scan", home / "lower.stl", "--triangles", "120000", *patient)
phantom("waxup", home / "wax.stl", "--gum", "--teeth", "46,45,44,43,42,41,31,32,33,34,35,36", *patient)
open_study(*patient, size="60", spacing="2")
import_scan(home / "lower.stl")
import_scan(home / "wax.stl", beside=True)
press(label="CAD Project")
begin("Scan Abutment Waxup", *bodies, pontics=pontics, cmbWaxup="Anatomy 2")
at_step("Register Scan Abutment")
register_bodies(bodies)
go_on("Bottom Margin", way="Regular Waxup")
go_on("Modelation", way="Modelation")
go_on("Screw Access")
go_on("Free Form Modeling", way="Fully Anatomical")
picture("arch")
write_files("made.stl", 2, "btnExportMetadata")

arch = triangles(home / "made_36-46.stl")
wax = sum(dot(a, cross(b, c)) / 6 for a, b, c in triangles(home / "wax.stl"))
check_solid(arch, 0.9 * wax, wax)  # the rest is room for the bases and their screws
for implant in json.loads(phantom("truth", *patient))["implants"]:
    start = add(implant["platform"], implant["axis"], 7)
    away = math.dist(middle_of_hole(arch, start, implant["axis"]), start)
    assert away < 0.05, f"the channel of {implant['fdi']} is {away:.3f} mm beside its implant's axis"
    check_shoulder(arch, implant)
