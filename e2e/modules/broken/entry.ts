throw new Error("This module always fails");
