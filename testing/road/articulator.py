"""A crown is cut where the other jaw passes while the lower one moves: first in an average articulator, then as a recorder
has followed the patient's own jaw. Along that recording it is measured here against the upper teeth."""
from pathlib import Path

from driving import *
from driving.crowns import *
from driving.designs import *
from driving.measures import *
from driving.recorder import *
from driving.studies import *

home = Path.home()
# How far the jaw opens in degrees, and how far it slides, at the end of each movement.
MOVES = {
    "opening": (20, (0, -8, -5)),
    "lateral_lt": (0, (4, -1, -0.4)),
    "protrusion": (0, (0, -5, -1.5)),
}

record(MOVES)
open_study(*BITE)
for jaw in ("lower", "upper"):
    import_scan(home / f"{jaw}.stl", beside=jaw == "upper")
press(label="CAD Project")
begin("Crowns", 35, cmbUpperJaw="Anatomy 2")
at_step("Margin Lines")
trace_35()
go_on("Inside Parts", way="Regular Bridge")
press(label="All Bottoms")
go_on("Teeth Placement")
go_on("Modelation", way="Regular Bridge")

press("btnArticulator")
at_step("Average Articulator")
press("btnSetup")
row("lstColumn0", "Generic, Angles", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
wait_for("lblArticulator", says="Generic, Angles")
press("btnSimulation")
for slider in (11, 13, 14):  # protrusion and both sides
    type("", "4.00", kind="QDoubleSpinBox", nth=slider)
    key("Return")
press(label="Run Animation/Simulation")
press(label="Cut")
wait_for(label="Cut: 35")
picture("articulator-1-cut")
press(label="Undo")
press("prevButton")
at_step("Modelation")

press("btnDigitalFaceBow")
at_step("Digital Face Bow")
press("btnSelectMarker")
row("lstColumn0", "(S) ModJaw", window="CatalogueWidget")
press("okButton", window="CatalogueWidget")
file_dialog(home / "jaw.json")
press("btnImportMovements")
press("btnSimulation")
wait_for(label="lateral_lt")
picture("articulator-2-recorded")
press(label="Run Animation/Simulation")
press(label="Cut")
wait_for(label="Cut: 35")
press("prevButton")
at_step("Modelation")
go_on("Free Form Modeling", way="Fully Anatomical")
write_files("crown.stl", 1, label="Export STL")

CELL = 0.3
check_solid(triangles(home / "crown_35.stl"))
crown = corners("crown_35.stl")
above = {}
for x, y, z in corners("upper.stl"):
    cell = round(x / CELL), round(y / CELL)
    above[cell] = min(above.get(cell, z), z)
for name, move in MOVES.items():
    for part in range(11):
        for corner in crown:
            x, y, z = moved(corner, move, part / 10)
            depth = z - above.get((round(x / CELL), round(y / CELL)), z)
            assert depth < 0.2, f"{name}: the crown gets {depth:.2f} mm into the upper teeth"
