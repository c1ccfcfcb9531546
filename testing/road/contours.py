"""A technician draws a body in two slices of the CT, fills what lies between and exports the surface. It is measured
here: as a prism it fills the box around it."""
from pathlib import Path

from driving import *
from driving.designs import *
from driving.measures import *
from driving.studies import *

file = Path.home() / "drawn.stl"

open_study(size="120", spacing="1")
press(label="CAD Project")
press(label="SandBox", window="AddNewReconstructionWidget")
at_step("SandBox™")
press(label="Volume From Manual Contours")
at_step("Contouring")
press(label="Shape")
find(label="Hold Alt to draw from center.")
drag("cadViewAxial", start=(0.4, 0.4), end=(0.6, 0.6))
wheel("cadViewAxial", 10)
drag("cadViewAxial", start=(0.4, 0.4), end=(0.6, 0.6))
press(label="Interpolate")
press(label="Apply")
press(label="Create Surface")
picture("contours-1-drawn")
go_on("SandBox™")

file_dialog(file)
press(kind="x3DViewWidget", button="R")
menu("Export > Export To STL")
press(label="No", window="showWarningDialog")
find(label="Import From File")
body = triangles(file)
box = 1
for axis in range(3):
    ends = [point[axis] for one in body for point in one]
    box *= max(ends) - min(ends)
check_solid(body, 0.9 * box, box)
