/** A triangle and somebody to look at it, as programs for 3D scenes write them down in words. */
export const sceneWithCamera = `; FBX 7.4.0 project file
; ${'-'.repeat(200)}
FBXHeaderExtension:  {
	FBXVersion: 7400
}
Objects:  {
	NodeAttribute: 1, "NodeAttribute::", "Camera" {
		TypeFlags: "Camera"
	}
	Model: 2, "Model::Camera", "Camera" {
		Version: 232
	}
	Geometry: 3, "Geometry::", "Mesh" {
		Vertices: *9 {
			a: 0,0,0,1,0,0,0,1,0
		}
		PolygonVertexIndex: *3 {
			a: 0,1,-3
		}
	}
	Model: 4, "Model::Sail", "Mesh" {
		Version: 232
	}
}
Connections:  {
	C: "OO",1,2
	C: "OO",2,0
	C: "OO",3,4
	C: "OO",4,0
}
`;
