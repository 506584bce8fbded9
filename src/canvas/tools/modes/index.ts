/** Importing this makes the sub-edit modes known to the mode manager. */
import './text-edit/text-edit-mode';
import '../vector/vector-edit-mode';
import '../compound-path';
import '../tangent-line';
