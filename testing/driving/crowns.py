"""The first steps that the roads to crowns and bridges share, on the stumps 35 and 37 of the sample patient."""
from pathlib import Path

from driving import press
from driving.designs import TEETH, at_step, begin, click
from driving.studies import import_scan, open_study, phantom

__all__ = ["PATIENT", "begin_crowns", "trace_35", "trace_37"]

PATIENT = ["--stumps", "35,37"]


def begin_crowns(*pontics):
    """Up to the margin lines."""
    scan = Path.home() / "lower.stl"
    phantom("scan", scan, "--triangles", "150000", *PATIENT)
    open_study(*PATIENT)
    import_scan(scan)
    press(label="CAD Project")
    begin("Crowns", 35, 37, pontics=pontics)
    at_step("Margin Lines")


def trace_35():
    click((850, 443), (880, 414), (909, 440), (880, 470))


def trace_37():
    press("gwMandible", at=TEETH[37])
    click((884, 285), (920, 250), (960, 285), (920, 325))
