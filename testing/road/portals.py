"""Cases come from scanner makers' portals into a patient's study, by the way of the cloud server."""
import io
import zipfile
from pathlib import Path

import cloud_server
from driving import *
from driving.cloud import *
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()
phantom("scan", Path.home() / "scan.stl", "--triangles", "3000")
scan = (Path.home() / "scan.stl").read_bytes()


def archive(name, content):
    packed = io.BytesIO()
    with zipfile.ZipFile(packed, "w") as file:
        file.writestr(name, content)
    return packed.getvalue()


def open_portal(name):
    press(label="Import/Create")
    menu(f"Import from {name}")


start_at(Path.home() / "a", ADDRESS)
import_study()
sign_in("a@clinic.test")

portals = cloud_server.portals
portals["itero"] = True
portals["cases"] = [{"OrderId": n, "PatientName": name, "ScanningDate": date, "CaseType": "Crown", "Status": "Done"}
                    for n, name, date in ((7, "Older", "2025-03-01T10:00:00Z"), (8, "Newer", "2026-03-01T10:00:00Z"))]
portals["files"] = {"IMAGE_GALLERY": archive("gallery.jpg", b"none"), "IDE": archive("lower.stl", scan)}
open_portal("iTero")
row("tableView", "Newer")
picture("portals-1-itero")
press("importBtn")
gone("portalDialog", patience=LOAD)
press("fileTile", window="scannerTypes", patience=LOAD)
press("okButton", window="showWarningDialog")  # it wants to know what the scan shows
choose("scanType", "Anatomy", window="scannerTypes")
press("importBtn", window="scannerTypes")
wait_for(label="3D Objects (1)", patience=LOAD)
assert [order["OrderId"] for order in portals["saved"]] == [8]

portals["cases"] = [{"Id": "c1", "PatientName": "Somebody", "ThreeShapeOrderNo": "N1", "Actors": [{"Name": "Lab"}],
                     "ModelElements": [{"Restorations": [{"Unn": "36", "RestorationType": "Crown"}]}],
                     "Scans": [{"Type": "Scan", "JawType": "Upper", "Hash": "h1", "FileType": "stl"}],
                     "Attachments": [{"Name": "kept back", "Hash": "h0", "FileType": "stl"},
                                     {"Name": "../order.pdf", "Hash": "h2", "FileType": "pdf"}]}]
portals["files"] = {"h1": scan[:80] + scan[80:], "h2": b"%PDF-1.4"}
open_portal("3Shape")
picture("portals-2-sign-in")
portals["threeShape"] = True  # as his web browser does
press("loginBtn")
row("tableView", "Somebody")
picture("portals-3-3shape")
press("importBtn")
gone("portalDialog", patience=LOAD)
choose("scanType", "Antagonist", window="scannerTypes", patience=LOAD)
press("fileTile", nth=1, window="scannerTypes")
picture("portals-4-choice")
press("importBtn", window="scannerTypes")
wait_for(label="3D Objects (2)", patience=LOAD)
wait_for(label="Document (1)")
press(label="3D Objects (2)")
picture("portals-5-imported")
