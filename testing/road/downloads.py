"""Libraries come from the cloud server: a maker's implants, and teeth for the CAD module. A drill report goes there."""
import io
import json
import zipfile
from pathlib import Path

import cloud_server
import driving
from driving import *
from driving.cloud import *
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()
generic = Path(driving.program.process.args[0]).parent.parent / "Resources/stllib/generic"
offered = json.loads((generic / "catalogue.json").read_text())
offered["manufacturers"][0]["name"] = "Kestrel"
cloud_server.library["catalogue"] = json.dumps(offered).encode()
for mesh in (generic / "stl").iterdir():
    cloud_server.library["meshes"][int(mesh.stem.split("_")[0])] = mesh.read_bytes()

folder = generic.parent.parent / "teeth_libraries/qv_generic_jp-1"
archive = io.BytesIO()
with zipfile.ZipFile(archive, "w") as packed:
    for file in folder.rglob("*"):
        packed.write(file, file.relative_to(folder))
cloud_server.library["assets"]["Kestrel teeth.zip"] = archive.getvalue()

start_at(Path.home() / "a", ADDRESS)
sign_in("a@clinic.test")
press("settingsButton")
picture("downloads-1-settings")
press(label="STL Library")
picture("downloads-2-library")
press("btnManageDownloads")
picture("downloads-3-offered")
press(kind="QToolButton", window="downloadsDialog")
gone("progressBar", window="downloadsDialog", patience=LOAD)
picture("downloads-4-there")
press("closeButton", window="downloadsDialog")
row("listwidget_manufacturer", "Kestrel")
picture("downloads-5-chosen")
press(label="Close")
press(label="Cancel")

open_study()
press(label="Export")
press("btnDrillReport")
press("okButton", window="showWarningDialog", patience=LOAD)
assert b"COLLECTION_3D" in cloud_server.library["reports"][0]
press(label="CAD Project")
press(label="Cancel", window="AddNewReconstructionWidget")
press("prevButton")
picture("downloads-6-cad")
menu("Implant/Analog Library", "btnLibraries")
press("btnDownload")
press(kind="QToolButton", window="downloadsDialog")
gone("progressBar", window="downloadsDialog", patience=LOAD)
press("closeButton", window="downloadsDialog")
picture("downloads-7-assets")

# A library is offered again once the server has another version, and so it is after signing in. What everybody needs
# comes without a choice.
press("btnDownload")
assert not exists(kind="QToolButton", window="downloadsDialog")
press("closeButton", window="downloadsDialog")

# One that the server has withdrawn goes only when the user says so.
assets = cloud_server.library["assets"]
assets["Another.zip"] = assets.pop("Kestrel teeth.zip")
press("btnDownload")
picture("downloads-7-withdrawn")
press(label="No", window="showWarningDialog")
press("closeButton", window="downloadsDialog")
assert list(Path.home().rglob("Kestrel teeth"))
del assets["Another.zip"]
press(label="Cancel", window="CatalogueWidget")
leave()
with zipfile.ZipFile(archive, "a") as packed:
    packed.writestr("new.txt", "new")
cloud_server.library["assets"]["Kestrel teeth.zip"] = archive.getvalue()
for name, file in ("occlusor_libraries", "occlusor_libraries/Kestrel/info.txt"), ("qv6_translations", "opener_xx.qm"):
    with zipfile.ZipFile(archive := io.BytesIO(), "w") as packed:
        packed.writestr(file, "new")
    cloud_server.library["assets"][name + ".zip"] = archive.getvalue()
menu("Logout", "accountButton")
sign_in("a@clinic.test")
for question in "Updated CAD Assets are available", "Updated CAD Teeth Libraries are available":
    shown = find("okButton", "showWarningDialog", patience=LOAD)["window"]["widgets"]
    assert any(question in widget["text"] for widget in shown), shown
    press("okButton", window="showWarningDialog")
wait_for("settingsButton", patience=LOAD)
for file in "Kestrel teeth/new.txt", "stlcaddb/occlusor_libraries/Kestrel/info.txt", "language/opener_xx.qm":
    assert list(Path.home().rglob(file)), file

press("settingsButton")
press(kind="QTabBar", at=(0.33, 0.5))
picture("downloads-8-sharing")
press("chkSandbox")
press(label="Cancel")
assert "Sandbox=0" in next(Path.home().rglob("options.ini")).read_text()
