/*
 * Gathers the interface's icons as SVG text and gives each a name to be asked for by. The `?raw`
 * suffix makes the bundler import a file's content as a string, so a value in the map is markup
 * and not an address. Names and drawings aren't one to one: `common-check`, `common-checkmark` and
 * `ext-selected` share `checkIcon`, so swapping the drawing behind an import changes every name
 * that uses it. A few come from Tabler's filled family, among them `caretDownIcon` in spite of its
 * ending. The imports are static, so all the drawings load together with this module.
 */
import alignBothDrawing from './drawings/align-both.svg?raw';
import anchorAngleSymmetryDrawing from './drawings/anchor-angle-symmetry.svg?raw';
import anchorAsymmetryDrawing from './drawings/anchor-asymmetry.svg?raw';
import anchorRightAngleDrawing from './drawings/anchor-right-angle.svg?raw';
import anchorSymmetryDrawing from './drawings/anchor-symmetry.svg?raw';
import appBatchFillDrawing from './drawings/app-batch-fill.svg?raw';
import appCircularArrayDrawing from './drawings/app-circular-array.svg?raw';
import appCodeDrawing from './drawings/app-code.svg?raw';
import appGridArrayDrawing from './drawings/app-grid-array.svg?raw';
import appMaterialTestDrawing from './drawings/app-material-test.svg?raw';
import appMeasureDrawing from './drawings/app-measure.svg?raw';
import appNestingDrawing from './drawings/app-nesting.svg?raw';
import brandDrawing from './drawings/brand.svg?raw';
import crop11Drawing from './drawings/crop-1-1.svg?raw';
import crop169Drawing from './drawings/crop-16-9.svg?raw';
import crop23Drawing from './drawings/crop-2-3.svg?raw';
import crop32Drawing from './drawings/crop-3-2.svg?raw';
import crop34Drawing from './drawings/crop-3-4.svg?raw';
import crop43Drawing from './drawings/crop-4-3.svg?raw';
import crop916Drawing from './drawings/crop-9-16.svg?raw';
import diameterDrawing from './drawings/diameter.svg?raw';
import fillNoneDrawing from './drawings/fill-none.svg?raw';
import fillWithColorDrawing from './drawings/fill-with-color.svg?raw';
import gradientDrawing from './drawings/gradient.svg?raw';
import groupDrawing from './drawings/group.svg?raw';
import joinBevelDrawing from './drawings/join-bevel.svg?raw';
import joinMiterDrawing from './drawings/join-miter.svg?raw';
import joinRoundDrawing from './drawings/join-round.svg?raw';
import leadInInsideDrawing from './drawings/lead-in-inside.svg?raw';
import leadInOutsideDrawing from './drawings/lead-in-outside.svg?raw';
import machineOutlineDrawing from './drawings/machine-outline.svg?raw';
import offsetDrawing from './drawings/offset.svg?raw';
import perimeterDrawing from './drawings/perimeter.svg?raw';
import pictureEmptyDrawing from './drawings/picture-empty.svg?raw';
import pictureMissingDrawing from './drawings/picture-missing.svg?raw';
import pictureNoMatchDrawing from './drawings/picture-no-match.svg?raw';
import pictureOfflineDrawing from './drawings/picture-offline.svg?raw';
import pictureOutsideAreaDrawing from './drawings/picture-outside-area.svg?raw';
import solidDrawing from './drawings/solid.svg?raw';
import strokeNoneDrawing from './drawings/stroke-none.svg?raw';
import strokeWithColorDrawing from './drawings/stroke-with-color.svg?raw';
import switchSettingsDrawing from './drawings/switch-settings.svg?raw';
import ungroupDrawing from './drawings/ungroup.svg?raw';
import alertTriangleFilled from '@tabler/icons/filled/alert-triangle.svg?raw';
import circleCheckFilled from '@tabler/icons/filled/circle-check.svg?raw';
import circleXFilled from '@tabler/icons/filled/circle-x.svg?raw';
import cloudFilled from '@tabler/icons/filled/cloud.svg?raw';
import homeFilled from '@tabler/icons/filled/home.svg?raw';
import infoCircleFilled from '@tabler/icons/filled/info-circle.svg?raw';
import playerPauseFilled from '@tabler/icons/filled/player-pause.svg?raw';
import playerPlayFilled from '@tabler/icons/filled/player-play.svg?raw';
import adjustmentsHorizontalIcon from '@tabler/icons/outline/adjustments-horizontal.svg?raw';
import adjustmentsIcon from '@tabler/icons/outline/adjustments.svg?raw';
import alertTriangleIcon from '@tabler/icons/outline/alert-triangle.svg?raw';
import alignCenterIcon from '@tabler/icons/outline/align-center.svg?raw';
import alignLeftIcon from '@tabler/icons/outline/align-left.svg?raw';
import alignRightIcon from '@tabler/icons/outline/align-right.svg?raw';
import angleIcon from '@tabler/icons/outline/angle.svg?raw';
import appsIcon from '@tabler/icons/outline/apps.svg?raw';
import arrowBackUpIcon from '@tabler/icons/outline/arrow-back-up.svg?raw';
import arrowForwardUpIcon from '@tabler/icons/outline/arrow-forward-up.svg?raw';
import arrowUpRightIcon from '@tabler/icons/outline/arrow-up-right.svg?raw';
import arrowsExchangeIcon from '@tabler/icons/outline/arrows-exchange.svg?raw';
import arrowsMaximizeIcon from '@tabler/icons/outline/arrows-maximize.svg?raw';
import artboardIcon from '@tabler/icons/outline/artboard.svg?raw';
import aspectRatioIcon from '@tabler/icons/outline/aspect-ratio.svg?raw';
import backgroundIcon from '@tabler/icons/outline/background.svg?raw';
import banIcon from '@tabler/icons/outline/ban.svg?raw';
import boltIcon from '@tabler/icons/outline/bolt.svg?raw';
import book2Icon from '@tabler/icons/outline/book-2.svg?raw';
import bookIcon from '@tabler/icons/outline/book.svg?raw';
import borderCornersIcon from '@tabler/icons/outline/border-corners.svg?raw';
import borderRadiusIcon from '@tabler/icons/outline/border-radius.svg?raw';
import brushIcon from '@tabler/icons/outline/brush.svg?raw';
import bulbIcon from '@tabler/icons/outline/bulb.svg?raw';
import cardsIcon from '@tabler/icons/outline/cards.svg?raw';
import caretDownIcon from '@tabler/icons/filled/caret-down.svg?raw';
import caretLeftIcon from '@tabler/icons/filled/caret-left.svg?raw';
import caretRightIcon from '@tabler/icons/filled/caret-right.svg?raw';
import shieldCheckFilled from '@tabler/icons/filled/shield-check.svg?raw';
import shieldLockFilled from '@tabler/icons/filled/shield-lock.svg?raw';
import checkIcon from '@tabler/icons/outline/check.svg?raw';
import chevronDownIcon from '@tabler/icons/outline/chevron-down.svg?raw';
import chevronLeftIcon from '@tabler/icons/outline/chevron-left.svg?raw';
import chevronRightIcon from '@tabler/icons/outline/chevron-right.svg?raw';
import chevronUpIcon from '@tabler/icons/outline/chevron-up.svg?raw';
import circleCheckIcon from '@tabler/icons/outline/circle-check.svg?raw';
import circleMinusIcon from '@tabler/icons/outline/circle-minus.svg?raw';
import circleIcon from '@tabler/icons/outline/circle.svg?raw';
import cloudCheckIcon from '@tabler/icons/outline/cloud-check.svg?raw';
import cloudComputingIcon from '@tabler/icons/outline/cloud-computing.svg?raw';
import cloudExclamationIcon from '@tabler/icons/outline/cloud-exclamation.svg?raw';
import cloudOffIcon from '@tabler/icons/outline/cloud-off.svg?raw';
import cloudUpIcon from '@tabler/icons/outline/cloud-up.svg?raw';
import cloudUploadIcon from '@tabler/icons/outline/cloud-upload.svg?raw';
import cloudIcon from '@tabler/icons/outline/cloud.svg?raw';
import coinsIcon from '@tabler/icons/outline/coins.svg?raw';
import colorFilterIcon from '@tabler/icons/outline/color-filter.svg?raw';
import colorPickerIcon from '@tabler/icons/outline/color-picker.svg?raw';
import colorSwatchIcon from '@tabler/icons/outline/color-swatch.svg?raw';
import copyIcon from '@tabler/icons/outline/copy.svg?raw';
import cropIcon from '@tabler/icons/outline/crop.svg?raw';
import deviceDesktopIcon from '@tabler/icons/outline/device-desktop.svg?raw';
import deviceFloppyIcon from '@tabler/icons/outline/device-floppy.svg?raw';
import dice5Icon from '@tabler/icons/outline/dice-5.svg?raw';
import dotsIcon from '@tabler/icons/outline/dots.svg?raw';
import downloadIcon from '@tabler/icons/outline/download.svg?raw';
import easeInOutIcon from '@tabler/icons/outline/ease-in-out.svg?raw';
import editCircleIcon from '@tabler/icons/outline/edit-circle.svg?raw';
import editIcon from '@tabler/icons/outline/edit.svg?raw';
import eraserIcon from '@tabler/icons/outline/eraser.svg?raw';
import filterOffIcon from '@tabler/icons/outline/filter-off.svg?raw';
import filterIcon from '@tabler/icons/outline/filter.svg?raw';
import externalLinkIcon from '@tabler/icons/outline/external-link.svg?raw';
import eyeOffIcon from '@tabler/icons/outline/eye-off.svg?raw';
import eyeIcon from '@tabler/icons/outline/eye.svg?raw';
import fileExportIcon from '@tabler/icons/outline/file-export.svg?raw';
import fileImportIcon from '@tabler/icons/outline/file-import.svg?raw';
import flameIcon from '@tabler/icons/outline/flame.svg?raw';
import flipHorizontalIcon from '@tabler/icons/outline/flip-horizontal.svg?raw';
import flipVerticalIcon from '@tabler/icons/outline/flip-vertical.svg?raw';
import folderOpenIcon from '@tabler/icons/outline/folder-open.svg?raw';
import folderSearchIcon from '@tabler/icons/outline/folder-search.svg?raw';
import folderIcon from '@tabler/icons/outline/folder.svg?raw';
import grainIcon from '@tabler/icons/outline/grain.svg?raw';
import handStopIcon from '@tabler/icons/outline/hand-stop.svg?raw';
import helpCircleIcon from '@tabler/icons/outline/help-circle.svg?raw';
import historyIcon from '@tabler/icons/outline/history.svg?raw';
import homeIcon from '@tabler/icons/outline/home.svg?raw';
import infoCircleIcon from '@tabler/icons/outline/info-circle.svg?raw';
import languageIcon from '@tabler/icons/outline/language.svg?raw';
import layersDifferenceIcon from '@tabler/icons/outline/layers-difference.svg?raw';
import layersIntersectIcon from '@tabler/icons/outline/layers-intersect.svg?raw';
import layersOffIcon from '@tabler/icons/outline/layers-off.svg?raw';
import layersSubtractIcon from '@tabler/icons/outline/layers-subtract.svg?raw';
import layersUnionIcon from '@tabler/icons/outline/layers-union.svg?raw';
import layoutAlignBottomIcon from '@tabler/icons/outline/layout-align-bottom.svg?raw';
import layoutAlignCenterIcon from '@tabler/icons/outline/layout-align-center.svg?raw';
import layoutAlignLeftIcon from '@tabler/icons/outline/layout-align-left.svg?raw';
import layoutAlignMiddleIcon from '@tabler/icons/outline/layout-align-middle.svg?raw';
import layoutAlignRightIcon from '@tabler/icons/outline/layout-align-right.svg?raw';
import layoutAlignTopIcon from '@tabler/icons/outline/layout-align-top.svg?raw';
import layoutDistributeHorizontalIcon from '@tabler/icons/outline/layout-distribute-horizontal.svg?raw';
import layoutDistributeVerticalIcon from '@tabler/icons/outline/layout-distribute-vertical.svg?raw';
import layoutNavbarCollapseIcon from '@tabler/icons/outline/layout-navbar-collapse.svg?raw';
import layoutNavbarExpandIcon from '@tabler/icons/outline/layout-navbar-expand.svg?raw';
import layoutSidebarLeftCollapseIcon from '@tabler/icons/outline/layout-sidebar-left-collapse.svg?raw';
import layoutSidebarLeftExpandIcon from '@tabler/icons/outline/layout-sidebar-left-expand.svg?raw';
import letterCaseUpperIcon from '@tabler/icons/outline/letter-case-upper.svg?raw';
import letterCaseIcon from '@tabler/icons/outline/letter-case.svg?raw';
import letterSpacingIcon from '@tabler/icons/outline/letter-spacing.svg?raw';
import lineHeightIcon from '@tabler/icons/outline/line-height.svg?raw';
import lineIcon from '@tabler/icons/outline/line.svg?raw';
import listCheckIcon from '@tabler/icons/outline/list-check.svg?raw';
import linkOffIcon from '@tabler/icons/outline/link-off.svg?raw';
import linkIcon from '@tabler/icons/outline/link.svg?raw';
import loader2Icon from '@tabler/icons/outline/loader-2.svg?raw';
import lockOpen2Icon from '@tabler/icons/outline/lock-open-2.svg?raw';
import lockIcon from '@tabler/icons/outline/lock.svg?raw';
import mailIcon from '@tabler/icons/outline/mail.svg?raw';
import map2Icon from '@tabler/icons/outline/map-2.svg?raw';
import maskOffIcon from '@tabler/icons/outline/mask-off.svg?raw';
import maskIcon from '@tabler/icons/outline/mask.svg?raw';
import maximizeIcon from '@tabler/icons/outline/maximize.svg?raw';
import minimizeIcon from '@tabler/icons/outline/minimize.svg?raw';
import minusIcon from '@tabler/icons/outline/minus.svg?raw';
import photoIcon from '@tabler/icons/outline/photo.svg?raw';
import pinIcon from '@tabler/icons/outline/pin.svg?raw';
import playerPauseIcon from '@tabler/icons/outline/player-pause.svg?raw';
import playerPlayIcon from '@tabler/icons/outline/player-play.svg?raw';
import playerStopIcon from '@tabler/icons/outline/player-stop.svg?raw';
import plusIcon from '@tabler/icons/outline/plus.svg?raw';
import pointIcon from '@tabler/icons/outline/point.svg?raw';
import pointerIcon from '@tabler/icons/outline/pointer.svg?raw';
import polygonIcon from '@tabler/icons/outline/polygon.svg?raw';
import printerIcon from '@tabler/icons/outline/printer.svg?raw';
import receiptIcon from '@tabler/icons/outline/receipt.svg?raw';
import refreshIcon from '@tabler/icons/outline/refresh.svg?raw';
import rotateClockwiseIcon from '@tabler/icons/outline/rotate-clockwise.svg?raw';
import routeIcon from '@tabler/icons/outline/route.svg?raw';
import schoolIcon from '@tabler/icons/outline/school.svg?raw';
import scissorsIcon from '@tabler/icons/outline/scissors.svg?raw';
import searchIcon from '@tabler/icons/outline/search.svg?raw';
import settingsIcon from '@tabler/icons/outline/settings.svg?raw';
import shieldCheckIcon from '@tabler/icons/outline/shield-check.svg?raw';
import shirtIcon from '@tabler/icons/outline/shirt.svg?raw';
import shoppingBagIcon from '@tabler/icons/outline/shopping-bag.svg?raw';
import sparklesIcon from '@tabler/icons/outline/sparkles.svg?raw';
import squareIcon from '@tabler/icons/outline/square.svg?raw';
import stack2Icon from '@tabler/icons/outline/stack-2.svg?raw';
import stackBackIcon from '@tabler/icons/outline/stack-back.svg?raw';
import stackBackwardIcon from '@tabler/icons/outline/stack-backward.svg?raw';
import stackForwardIcon from '@tabler/icons/outline/stack-forward.svg?raw';
import stackFrontIcon from '@tabler/icons/outline/stack-front.svg?raw';
import switchHorizontalIcon from '@tabler/icons/outline/switch-horizontal.svg?raw';
import templateIcon from '@tabler/icons/outline/template.svg?raw';
import terminal2Icon from '@tabler/icons/outline/terminal-2.svg?raw';
import textColorIcon from '@tabler/icons/outline/text-color.svg?raw';
import textureIcon from '@tabler/icons/outline/texture.svg?raw';
import thumbDownIcon from '@tabler/icons/outline/thumb-down.svg?raw';
import trashIcon from '@tabler/icons/outline/trash.svg?raw';
import triangleSquareCircleIcon from '@tabler/icons/outline/triangle-square-circle.svg?raw';
import letterTIcon from '@tabler/icons/outline/letter-t.svg?raw';
import usbIcon from '@tabler/icons/outline/usb.svg?raw';
import userCircleIcon from '@tabler/icons/outline/user-circle.svg?raw';
import vectorBezier2Icon from '@tabler/icons/outline/vector-bezier-2.svg?raw';
import vectorSplineIcon from '@tabler/icons/outline/vector-spline.svg?raw';
import versionsIcon from '@tabler/icons/outline/versions.svg?raw';
import wandIcon from '@tabler/icons/outline/wand.svg?raw';
import wifiIcon from '@tabler/icons/outline/wifi.svg?raw';
import arrowBarToRightIcon from '@tabler/icons/outline/arrow-bar-to-right.svg?raw';
import cameraIcon from '@tabler/icons/outline/camera.svg?raw';
import circleDashedIcon from '@tabler/icons/outline/circle-dashed.svg?raw';
import circleDotIcon from '@tabler/icons/outline/circle-dot.svg?raw';
import cube3dSphereIcon from '@tabler/icons/outline/cube-3d-sphere.svg?raw';
import gridPatternIcon from '@tabler/icons/outline/grid-pattern.svg?raw';
import layoutBottombarIcon from '@tabler/icons/outline/layout-bottombar.svg?raw';
import networkIcon from '@tabler/icons/outline/network.svg?raw';
import plugConnectedIcon from '@tabler/icons/outline/plug-connected.svg?raw';
import powerIcon from '@tabler/icons/outline/power.svg?raw';
import stairsIcon from '@tabler/icons/outline/stairs.svg?raw';
import waveSineIcon from '@tabler/icons/outline/wave-sine.svg?raw';
import xIcon from '@tabler/icons/outline/x.svg?raw';
import zoomInIcon from '@tabler/icons/outline/zoom-in.svg?raw';
import zoomOutIcon from '@tabler/icons/outline/zoom-out.svg?raw';
import zoomScanIcon from '@tabler/icons/outline/zoom-scan.svg?raw';

/**
 * Every icon of the interface and its drawing: Tabler's outline family, and our own `drawings` on the same grid.
 * To add one, import it and name it here.
 */
export const glyphs = {
  // Common
  'common-adjustment': adjustmentsHorizontalIcon,
  'common-arrow-down': chevronDownIcon,
  'common-arrow-left': chevronLeftIcon,
  'common-arrow-right': chevronRightIcon,
  'common-arrow-up': chevronUpIcon,
  'common-associate': linkIcon,
  'common-camera': cameraIcon,
  'common-check': checkIcon,
  'common-checkmark': checkIcon,
  'common-close': xIcon,
  'common-cloud': cloudIcon,
  'common-cloud-async': cloudUploadIcon,
  'common-cloud-off': cloudOffIcon,
  'common-copy': copyIcon,
  'common-diameter': diameterDrawing,
  'common-edit': editIcon,
  'common-export': fileExportIcon,
  'common-external-link': externalLinkIcon,
  'common-filter': filterIcon,
  'common-filter-off': filterOffIcon,
  'common-fill-arrow-left': caretLeftIcon,
  'common-fill-arrow-right': caretRightIcon,
  'common-folder': folderIcon,
  'common-folder-open': folderOpenIcon,
  'common-helpout1': helpCircleIcon,
  'common-dislike': thumbDownIcon,
  'common-history': historyIcon,
  'common-home': homeIcon,
  'common-import': fileImportIcon,
  'common-infomation': infoCircleIcon,
  'common-language': languageIcon,
  'common-loading-spinner': loader2Icon,
  'common-mail': mailIcon,
  'common-minus': minusIcon,
  'common-more': dotsIcon,
  'common-perimeter': perimeterDrawing,
  'common-pin': pinIcon,
  'common-plus': plusIcon,
  'common-refresh': refreshIcon,
  'common-search': searchIcon,
  'common-user': userCircleIcon,
  'common-wifi': wifiIcon,
  'common-usb': usbIcon,

  // Devices and jobs
  'btn-device-setting': settingsIcon,
  'cancel-processing-indicator': playerStopIcon,
  'finish-processing-indicator': circleCheckIcon,
  'pause-processing-indicator': playerPauseIcon,
  'device-3d': cube3dSphereIcon,
  'device-cancel-task': playerStopIcon,
  'device-caret-down': caretDownIcon,
  'device-caret-left': caretLeftIcon,
  'device-caret-right': caretRightIcon,
  'device-delete': trashIcon,
  'device-eye': eyeIcon,
  'device-eye-off': eyeOffIcon,
  'device-fire': flameIcon,
  'device-fullscreen': maximizeIcon,
  'device-fullscreen-exit': minimizeIcon,
  'device-goon': playerPlayIcon,
  'device-info': infoCircleIcon,
  'device-manual': bookIcon,
  'device-machine-outline': machineOutlineDrawing,
  'device-mode-local': deviceDesktopIcon,
  'device-mode-net': cloudComputingIcon,
  'device-moveout': circleMinusIcon,
  'device-network': networkIcon,
  'device-panel-collapse': layoutNavbarCollapseIcon,
  'device-panel-expand': layoutNavbarExpandIcon,
  'device-pause-task': playerPauseIcon,
  'device-plug': plugConnectedIcon,
  'device-save': deviceFloppyIcon,
  'device-setting': settingsIcon,
  'device-standby': powerIcon,
  'device-switch-settings': switchSettingsDrawing,
  'device-view-files': folderSearchIcon,
  'nav-tasks': listCheckIcon,
  'ext-device-case': bulbIcon,
  'ext-guide-book': book2Icon,
  'ext-manger': adjustmentsIcon,
  'ext-selected': checkIcon,
  'material-intelligent': sparklesIcon,
  'mode-chuck': circleDotIcon,
  'mode-conveyor': arrowBarToRightIcon,
  'mode-curve': waveSineIcon,
  'mode-cylinder': circleDashedIcon,
  'mode-plane': layoutBottombarIcon,
  'mode-relief': stairsIcon,
  'mode-screen-print': gridPatternIcon,
  'plugin-brush': brushIcon,
  'plugin-gen-tan-line': routeIcon,
  'plugin-inner-line': leadInInsideDrawing,
  'plugin-outside-line': leadInOutsideDrawing,
  'plugin-plugin_case_study': bulbIcon,
  'plugin-tangent-del': trashIcon,
  pause: playerPauseFilled,
  play: playerPlayFilled,
  'process-preview-fit': zoomScanIcon,
  'process-preview-zoom-in': zoomInIcon,
  'process-preview-zoom-out': zoomOutIcon,

  // Cloud
  'cloud-login': userCircleIcon,
  'cloud-more': dotsIcon,
  'cloud-efficient': boltIcon,
  'cloud-secure': shieldCheckIcon,
  'cloud-storage-loading': loader2Icon,
  'cloud-storage-moreinfo-tips': infoCircleIcon,
  'cloud-storage-success': cloudCheckIcon,
  'cloud-storage-upload': cloudUpIcon,
  'cloud-storage-uploading': cloudUploadIcon,
  'cloud-storage-wrong': cloudExclamationIcon,
  'cloud-synchronous': refreshIcon,
  'cloud-tips': infoCircleIcon,

  // Editor: top bar
  'editor-topbar-canvas': artboardIcon,
  'editor-topbar-x': brandDrawing,
  'editor-topbar-framing': borderCornersIcon,
  'editor-topbar-process': playerPlayIcon,
  'editor-topbar-redo': arrowForwardUpIcon,
  'editor-topbar-save': deviceFloppyIcon,
  'editor-topbar-undo': arrowBackUpIcon,
  'editor-switch-device': switchHorizontalIcon,

  // Editor: modes of the tool bar
  'editor-mode-apps': appsIcon,
  'editor-mode-circle': circleIcon,
  'editor-mode-designs': bulbIcon,
  'editor-mode-drag': handStopIcon,
  'editor-mode-image': photoIcon,
  'editor-mode-imagora': sparklesIcon,
  'editor-mode-layers': stack2Icon,
  'editor-mode-line': lineIcon,
  'editor-mode-pen': vectorSplineIcon,
  'editor-mode-rect': squareIcon,
  'editor-mode-select': pointerIcon,
  'editor-mode-shape': triangleSquareCircleIcon,
  'editor-mode-templates': templateIcon,
  'editor-mode-text': letterTIcon,
  'layer-down': chevronDownIcon,
  'layer-up': chevronUpIcon,

  // Extra tools
  'app-batch-design': cardsIcon,
  'app-batch-fill': appBatchFillDrawing,
  'app-circular-array': appCircularArrayDrawing,
  'app-code': appCodeDrawing,
  'app-grid-array': appGridArrayDrawing,
  'app-material-test': appMaterialTestDrawing,
  'app-measure': appMeasureDrawing,
  'app-nesting': appNestingDrawing,
  'app-lead-in': leadInOutsideDrawing,
  'app-map': map2Icon,

  // Editor: objects
  'editor-group': groupDrawing,
  'editor-object-dot': pointIcon,
  'editor-object-group': groupDrawing,
  'editor-object-ungroup': ungroupDrawing,
  'editor-object-lock': lockIcon,
  'editor-object-unlock': lockOpen2Icon,
  'editor-object-type-compound': layersDifferenceIcon,
  'editor-object-type-image-line': photoIcon,
  'editor-object-type-line': lineIcon,
  'editor-object-type-oval': circleIcon,
  'editor-object-type-rectangle': squareIcon,
  'editor-object-type-text': letterTIcon,
  'editor-object-type-variant': polygonIcon,
  'editor-object-type-vector': vectorSplineIcon,
  'editor-zorder-bottom': stackBackIcon,
  'editor-zorder-lower': stackBackwardIcon,
  'editor-zorder-top': stackFrontIcon,
  'editor-zorder-upper': stackForwardIcon,

  // Editor: arrange and combine
  'editor-align-between': layoutDistributeVerticalIcon,
  'editor-align-center': layoutDistributeHorizontalIcon,
  'editor-reverse-horizon': flipHorizontalIcon,
  'editor-reverse-vertical': flipVerticalIcon,
  'editor-sort-bottom': layoutAlignBottomIcon,
  'editor-sort-center': alignBothDrawing,
  'editor-sort-horizon-center': layoutAlignCenterIcon,
  'editor-sort-left': layoutAlignLeftIcon,
  'editor-sort-right': layoutAlignRightIcon,
  'editor-sort-top': layoutAlignTopIcon,
  'editor-sort-vertical-center': layoutAlignMiddleIcon,
  'editor-bool-op-difference': layersDifferenceIcon,
  'editor-bool-op-intersection': layersIntersectIcon,
  'editor-bool-op-subtract': layersSubtractIcon,
  'editor-bool-op-union': layersUnionIcon,
  'editor-edit-compound-path': editCircleIcon,
  'editor-split-compound-path': layersOffIcon,
  'editor-tool-clipping-mask': maskIcon,
  'editor-tool-make-compound-path': layersDifferenceIcon,
  'editor-tool-create-outline': offsetDrawing,
  'editor-tool-edit-mask2': editCircleIcon,
  'editor-tool-release-mask': maskOffIcon,

  // Editor: vectors
  'editor-anchor-angle-symmetry': anchorAngleSymmetryDrawing,
  'editor-anchor-asymmetry': anchorAsymmetryDrawing,
  'editor-anchor-right-angle': anchorRightAngleDrawing,
  'editor-anchor-symmetry': anchorSymmetryDrawing,
  'editor-simplify-node': easeInOutIcon,
  'editor-tool-cutting': scissorsIcon,
  'editor-tool-move': pointerIcon,
  'editor-tool-vector': vectorSplineIcon,

  // Editor: pictures
  'crop-1-1': crop11Drawing,
  'crop-16-9': crop169Drawing,
  'crop-2-3': crop23Drawing,
  'crop-3-2': crop32Drawing,
  'crop-3-4': crop34Drawing,
  'crop-4-3': crop43Drawing,
  'crop-9-16': crop916Drawing,
  'crop-primary': photoIcon,
  'crop-random': cropIcon,
  'editor-image-edit-cut': cropIcon,
  'editor-image-edit-eraser': eraserIcon,
  'editor-image-edit-magic': wandIcon,
  'editor-screen-image-processing': grainIcon,
  'editor-tool-enhance': sparklesIcon,
  'editor-tool-filter': colorFilterIcon,
  'editor-tool-image-adjust': adjustmentsHorizontalIcon,
  'editor-tool-image-edit': backgroundIcon,
  'editor-tool-image-split': colorSwatchIcon,
  'editor-tool-image-tracing': vectorBezier2Icon,

  // Editor: style, text and numbers
  'editor-down': chevronDownIcon,
  'editor-up': chevronUpIcon,
  'editor-eye-dropper': colorPickerIcon,
  'editor-fill-none': fillNoneDrawing,
  'editor-fill-stroke-no-color': banIcon,
  'editor-fill-with-color': fillWithColorDrawing,
  'editor-stroke-with-color': strokeWithColorDrawing,
  'editor-stroke-none': strokeNoneDrawing,
  'editor-fonts-more': dotsIcon,
  'editor-gradient': gradientDrawing,
  'editor-gradient-reverse': arrowsExchangeIcon,
  'editor-gradient-rotate': rotateClockwiseIcon,
  'editor-pure': solidDrawing,
  'editor-lock-no': linkOffIcon,
  'editor-lock-yes': linkIcon,
  'editor-msg-warning': alertTriangleIcon,
  'editor-outline-loading': loader2Icon,
  'editor-stroke-join-bevel': joinBevelDrawing,
  'editor-stroke-join-miter': joinMiterDrawing,
  'editor-stroke-join-round': joinRoundDrawing,
  'outline-bevel': joinBevelDrawing,
  'outline-miter': joinMiterDrawing,
  'outline-round': joinRoundDrawing,
  'editor-stroke-param-adjust': adjustmentsHorizontalIcon,
  'editor-styles': textColorIcon,
  'editor-text-angle': angleIcon,
  'editor-text-center': alignCenterIcon,
  'editor-text-left': alignLeftIcon,
  'editor-text-letter-space': letterSpacingIcon,
  'editor-text-line-space': lineHeightIcon,
  'editor-text-origin-uppercase': letterCaseIcon,
  'editor-text-radius': borderRadiusIcon,
  'editor-text-right': alignRightIcon,
  'editor-text-uppercase': letterCaseUpperIcon,
  'editor-tool-text-unWeld': layersIntersectIcon,
  'editor-tool-text-weld': layersUnionIcon,
  'editor-bottom-bar-help': helpCircleIcon,

  // Home and account
  'home-other-coin-line': historyIcon,
  'home-other-icon-more': dotsIcon,
  'home-other-icon-new': plusIcon,
  'home-other-icon-next': chevronRightIcon,
  'home-other-logout-line': terminal2Icon,
  'home-other-subtract': minusIcon,
  'home-panel-collapse': layoutSidebarLeftCollapseIcon,
  'home-panel-expand': layoutSidebarLeftExpandIcon,
  'home-sider-academy': schoolIcon,
  'home-sider-home-default': homeIcon,
  'home-sider-home-focus': homeFilled,
  'home-sider-material-default': textureIcon,
  'home-sider-myspace-default': cloudIcon,
  'home-sider-myspace-focus': cloudFilled,
  'home-sider-badge-laser': shieldCheckFilled,
  'home-sider-badge-print': shieldLockFilled,
  'home-sider-outward': arrowUpRightIcon,
  'home-sider-qarro-default': bulbIcon,
  'home-sider-shop': shoppingBagIcon,
  'guide-feature_1': photoIcon,
  'guide-feature_2': vectorSplineIcon,
  'guide-feature_3': stack2Icon,
  'guide-feature_4': playerPlayIcon,

  // Mock-ups and generated pictures
  'mockup-apply-printer': printerIcon,
  'mockup-apply-scale': arrowsMaximizeIcon,
  'mockup-download': downloadIcon,
  'mockup-mockup-logo': shirtIcon,
  'mockup-multiply-sizes': versionsIcon,
  'mockup-preview': shirtIcon,
  Credits: coinsIcon,
  History: historyIcon,
  'a-Deleteai': trashIcon,
  'a-orderlist': receiptIcon,
  'dice-line': dice5Icon,

  // Messages
  'other-msg-error': circleXFilled,
  'other-msg-info': infoCircleFilled,
  'other-msg-success': circleCheckFilled,
  'other-msg-warming': alertTriangleFilled,
  'other-reset-size': aspectRatioIcon,

  // Pictures of empty and failed states
  'network-error': pictureOfflineDrawing,
  'editor-404': pictureMissingDrawing,
  'empty-list': pictureEmptyDrawing,
  'search-empty': pictureNoMatchDrawing,
  'outside-area': pictureOutsideAreaDrawing,
} as const;

/**
 * Derived from the map, so a new entry is accepted everywhere at once, and removing or renaming
 * one stops the code that still names it from compiling. `common-check` fits, for example, while
 * `common-tick` doesn't. The type is gone at run time: a name that arrives as an ordinary string
 * has to be looked up among the keys of `glyphs` before it can count as one of these.
 */
export type IconName = keyof typeof glyphs;
