"""The program dies while it saves in the background; the next start offers the plan as it was saved before. What the
user has saved since is never hidden behind an older offer."""
import random
import time
from pathlib import Path

import driving
from driving import *
from driving.studies import *

program = driving.program
home = Path.home()


def measure(height):
    menu("Distance", label="Ruler")
    press(kind="xViewWidget2D", at=(0.3, height))
    press(kind="xViewWidget2D", at=(0.6, 0.5))


def measurements():
    press(label="Ruler")
    told = [entry for entry in find(kind="QMenu")["items"] if entry.startswith("Distance ")]
    key("Escape")
    gone(kind="QMenu")
    return told[1:]  # behind the command


def go_to_panorama():
    press(label="Pano")
    press(label="Mandible", window="showWarningDialog")
    gone("showWarningDialog")


def start_after_crash():
    program.process.kill()
    program.process.wait()
    program.__init__(program.process.args[:-1], program.pictures)


import_study()
options = next(home.rglob("options.ini"))
options.write_text(options.read_text().replace("[MainSettings]", "[MainSettings]\nAutoSaveInterval=0.0001", 1))
press("openSeriesButton")
wait_for("frmMainForm", patience=LOAD)
press("btnChangeLayout")
press(label="3D + MPR", window="ChangeLayoutWidget")
press("button_ok", window="ChangeLayoutWidget")
gone("ChangeLayoutWidget")

# Every step to another page saves.
measure(0.3)
go_to_panorama()
end = time.monotonic() + LOAD
while "ProjectName=autosave" not in options.read_text():
    assert time.monotonic() < end, "nothing was saved in the background"
    time.sleep(0.05)
measure(0.35)
told = measurements()
press(label="Previous step")
time.sleep(random.uniform(0, 0.3))
start_after_crash()
wait_for(label="Open it", patience=LOAD)
picture("recovery-offer")
press(label="Open it")
wait_for("frmMainForm", patience=LOAD)
picture("recovery-plan")
found = measurements()
assert found in (told, told[:-1]), f"{found} in place of {told}"

go_to_panorama()
while "ProjectName=autosave_2" not in options.read_text():
    assert time.monotonic() < end + 2 * LOAD, "nothing was saved in the background"
    time.sleep(0.05)
save_project("plan")
start_after_crash()
wait_for("searchInput", patience=LOAD)
time.sleep(2)
assert not exists(label="Open it"), "an older plan is offered"
