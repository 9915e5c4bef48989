// Points and boxes on pixel corners.
