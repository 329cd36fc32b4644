#include "plugin/constants.h"

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <string>
#include <string_view>

namespace plugin {

namespace {

constexpr const char* kTexts[] = {
    "kVIDUDI_VERSIONSTRING = \"2.5.4.554\"",
    "kVIDUDI_REVISION = \"$Rev: 110 $\"",
    "kPDF_LIST_FONT = \"Wingdings-Regular\"",
};

// One family of names a row, counted as in a C enumeration: from 0, or from the number given.
constexpr const char* kFamilies[] = {
    "at3D_AppDefault at3D_PageOpen at3D_PageVisible at3D_Explicit",
    "dt3D_AppDefault dt3D_PageClosed dt3D_PageInvisible dt3D_Explicit",
    "di3D_AppDefault di3D_UnInstantiated di3D_Instantiated di3D_Live",
    "it3D_AppDefault it3D_Instantiated it3D_Live",
    "asAuthor asContent asName asSubject",
    "DRV_FLOAT_PRECISION=5",
    "PDF_AQUA=0xFFFF00 PDF_BLACK=0 PDF_BLUE=0xFF0000 PDF_CREAM=0xF0FBFF PDF_DKGRAY=0x808080 "
    "PDF_FUCHSIA=0xFF00FF PDF_GRAY=0x808080 PDF_GREEN=0x8000 PDF_LIME=0xFF00 PDF_LTGRAY=0xC0C0C0 "
    "PDF_MAROON=0x80 PDF_MEDGRAY=0xA4A0A0 PDF_MOGREEN=0xC0DCC0 PDF_NAVY=0x800000 PDF_OLIVE=0x8080 "
    "PDF_PURPLE=0x800080 PDF_RED=0xFF PDF_SILVER=0xC0C0C0 PDF_SKYBLUE=0xF0CAA6 PDF_WHITE=0xFFFFFF "
    "PDF_TEAL=0x808000 PDF_YELLOW=0xFFFF",
    "NO_COLOR=0xFFFFFFF1",
    "ftMMType1 ftTrueType ftType0 ftType1 ftType3",
    "fbtTrueType fbtType1 fbtOpenType fbtStdFont fbtDisabled",
    "ffsType1C ffsCIDFontType0C ffsOpenType ffsOpenTypeC ffsCIDFontType2 ffsNoSubtype=9",
    "ictGray ictRGB ictCMYK ictLab",
    "emIgnoreAll emSyntaxError emValueError emWarning=4 emFileError=8 emFontError=0x10 emAllErrors=0xFFFF "
    "emNoFuncNames=0x10000000",
    "E_WARNING=0x2000000 E_SYNTAX_ERROR=0x4000000 E_VALUE_ERROR=0x8000000 E_FONT_ERROR=0x10000000 "
    "E_FATAL_ERROR=0x20000000 E_FILE_ERROR=0x40000000",
    "PDF_MAX_INT=0x7FFFFFFF PDF_MAX_LIST_COUNT=6",
    "DEFAULT_LIST_CHAR=0x9F",
    "PDF_LIST_SEP_WIDTH=0xA PDF_TABLEN=3",
    "NEW_ALIGN_LEFT=1 NEW_ALIGN_RIGHT NEW_ALIGN_CENTER NEW_ALIGN_JUSTIFY",
    "ptImportPage ptWritePage",
    "lsArtwork lsBlue lsCAD lsCube lsDay lsHard lsHeadlamp lsNight lsNoLights lsPrimary lsRed lsWhite "
    "lsNotSet",
    "naDefault naFirst naLast naNext naPrevious",
    "pt3DOrthographic pt3DPerspective",
    "rmBoundingBox rmHiddenWireframe rmIllustration rmShadedIllustration rmShadedVertices "
    "rmShadedWireframe rmSolid rmSolidOutline rmSolidWireframe rmTransparent rmTranspBBox "
    "rmTranspBBoxOutline rmTranspWireframe rmVertices rmWireframe rmNotSet",
    "st3DValue st3DWidth st3DHeight st3DMin st3DMax",
    "atGoTo atGoToR atHide atImportData atJavaScript atLaunch atMovie atNamed atRendition atReset "
    "atSetOCGState atSound atSubmit atThread atTransition atURI atGoTo3DView atGoToE",
    "aiComment aiHelp aiInsert aiKey aiNewParagraph aiNote aiParagraph",
    "atCaret atCircle atFileLink atFreeText atHighlight atInk atLine atPageLink atPolygon atPolyLine "
    "atPopUp atSquare atSquiggly atStamp atStrikeOut atText atUnderline atWebLink atWidget at3D "
    "atSoundAnnot atFileAttach atRedact atWatermark atUnknown",
    "bsSolid bsBevelled bsInset bsUnderline bsDashed bsUp=0 bsDown bsRollOver",
    "bmNotSet bmNormal bmColor bmColorBurn bmColorDodge bmDarken bmDifference bmExclusion bmHardLight "
    "bmHue bmLighten bmLuminosity bmMultiply bmOverlay bmSaturation bmScreen bmSoftLight",
    "afNone afInvisible afHidden afPrint=4 afNoZoom=8 afNoRotate=0x10 afNoView=0x20 afReadOnly=0x40",
    "cmEvenOdd cmWinding cmFill=0 cmStroke cmFillStroke",
    "cfFlate cfJPEG cfCCITT3 cfCCITT4 cfLZW cfFlateBW=6 cfJP2K",
    "clNone clDefault clFastest clMax",
    "diAuthor diCreator diKeywords diProducer diSubject diTitle diCompany diPDFX_Ver diCustom",
    "ddCounterClockwise ddClockwise",
    "dmNormal dmStroke dmFillStroke dmInvisible dmFillClip dmStrokeClip dmFillStrokeClip dmClipping "
    "dmNone=0xFFFFFFFF",
    "esDeviceRGB esDeviceCMYK esDeviceGray esCalGray esCalRGB esLab esICCBased esPattern esIndexed "
    "esSeparation esDeviceN esNChannel esInitSpace=0xFFFFFFFF",
    "smFamilyName smPostScriptName",
    "fsNone fsItalic fsUnderlined=4 fsStriked=8 fsVerticalMode=0x10 fsUltraCondensed=0x100 "
    "fsExtraCondensed=0x200 fsCondensed=0x300 fsSemiCondensed=0x400 fsNormal=0x500 fsSemiExpanded=0x600 "
    "fsExpanded=0x700 fsExtraExpanded=0x800 fsUltraExpanded=0x900 fsThin=0x6400000 fsExtraLight=0xC800000 "
    "fsLight=0x12C00000 fsRegular=0x19000000 fsMedium=0x1F400000 fsDemiBold=0x25800000 fsBold=0x2BC00000 "
    "fsExtraBold=0x32000000 fsBlack=0x38400000 fsUltraBlack=0x3E800000",
    "cp1250 cp1251 cp1252 cp1253 cp1254 cp1255 cp1256 cp1257 cp1258 cp8859_2 cp8859_3 cp8859_4 cp8859_5 "
    "cp8859_6 cp8859_7 cp8859_8 cp8859_9 cp8859_10 cp8859_13 cp8859_14 cp8859_15 cp8859_16 cpSymbol cp437 "
    "cp737 cp775 cp850 cp852 cp855 cp857 cp860 cp861 cp862 cp863 cp864 cp865 cp866 cp869 cp874 cpUnicode "
    "cpCJK_Big5_Uni cpCJK_EUC_JP_Uni cpCJK_EUC_KR_Uni cpCJK_EUC_TW_Uni cpCJK_GBK_Uni cpCJK_GB12345_Uni "
    "cpCJK_HZ_Uni cpCJK_2022_CN_Uni cpCJK_2022_JP_Uni cpCJK_2022_KR_Uni cpCJK_646_CN_Uni cpCJK_646_JP_Uni "
    "cpCJK_IR_165_Uni cpCJK_932_Uni cpCJK_949_Uni cpCJK_950_Uni cpCJK_JOHAB_Uni cpShiftJIS cpBig5 "
    "cpGB2312 cpWansung cpJohab cpMacRoman cpAdobeStd cpInternal cpGlyphIndexes cpPDFDocEnc cpExtCMap "
    "cpDingbats",
    "taLeft taCenter taRight taJustify",
    "toRow toColumn toStructure toNone",
    "ptOpen ptOwner",
    "pvPDF_1_0 pvPDF_1_1 pvPDF_1_2 pvPDF_1_3 pvPDF_1_4 pvPDF_1_5 pvPDF_1_6 pvPDF_1_7 pvPDF_1_8 pvPDF_1_9 "
    "pvPDFX1a_2001 pvPDFX1a_2003 pvPDFX3_2002 pvPDFX3_2003 pvPDFA_2005",
    "dfMM_D dfM_D_YY dfMM_DD_YY dfMM_YY dfD_MMM dfD_MMM_YY dfDD_MMM_YY dfYY_MM_DD dfMMM_YY dfMMMM_YY "
    "dfMMM_D_YYYY dfMMMM_D_YYYY dfM_D_YY_H_MM_TT dfM_D_YY_HH_MM df24HR_MM df12HR_MM df24HR_MM_SS "
    "df12HR_MM_SS",
    "stUnknown stFunctionBased stAxial stRadial stFreeFormGouraud stLatticeFormGouraud stCoonsPatch "
    "stTensorProduct",
    "rsApproved rsAsIs rsConfidential rsDepartmental rsDraft rsExperimental rsExpired rsFinal "
    "rsForComment rsForPublicRelease rsNotApproved rsNotForPublicRelease rsSold rsTopSecred rsUserDefined",
    "riAbsoluteColorimetric riPerceptual riRelativeColorimetric riSaturation riNone",
    "pmUseNone pmUseOutlines pmUseThumbs pmFullScreen pmUseOC pmUseAttachments",
    "plSinglePage plOneColumn plTwoColumnLeft plTwoColumnRight plTwoPageLeft plTwoPageRight plDefault",
    "plfDecimalArabic plfUppercaseRoman plfLowercaseRoman plfUppercaseLetters plfLowercaseLetters plfNone",
    "otAction otAnnotation otBookmark otCatalog otField otPage otPageLink",
    "oeNoEvent oeOnOpen oeOnClose oeOnMouseUp oeOnMouseEnter oeOnMouseExit oeOnMouseDown oeOnFocus "
    "oeOnBlur oeOnKeyStroke oeOnFormat oeOnCalc oeOnValidate oeOnPageVisible oeOnPageInVisible "
    "oeOnPageOpen oeOnPageClose oeOnBeforeClosing oeOnBeforeSaving oeOnAfterSaving oeOnBeforePrinting "
    "oeOnAfterPrinting",
    "nsMinusBlack nsRed nsParensBlack nsParensRed",
    "naFirstPage naLastPage naNextPage naPrevPage naGoBack naOpenDlg naPrintDlg naGeneralInfo naFontsInfo "
    "naSaveAs naSecurityInfo naFitPage naFullScreen naDeletePages naQuit",
    "ftButton ftCheckBox ftRadioBtn ftComboBox ftListBox ftText ftSignature ftGroup",
    "faiGraph faiPaperClip faiPushPin faiTag",
    "foOpen foPrint",
    "hmNone hmInvert hmOutline hmPush hmPushUpd",
    "fcBackColor fcBorderColor fcTextColor",
    "dsCommaDot dsNoneDot dsDotComma dsNoneComma",
    "dfNone dfASCII85Decode dfASCIIHexDecode dfCCITTFaxDecode dfDCTDecode dfFlateDecode dfJBIG2Decode "
    "dfJPXDecode dfLZWDecode dfRunLengthDecode",
    "ctPDFA_1b_2005 ctNormalize",
    "civNotSet civDetails civTile civHidden",
    "cisCreationDate cisDescription cisFileName cisModDate cisSize cisCustomDate cisCustomNumber "
    "cisCustomString cisCompressedSize",
    "ccCheck ccCircle ccCross1 ccCross2 ccCross3 ccCross4 ccDiamond ccSquare ccStar",
    "dtXY_Zoom dtFit dtFitH_Top dtFitV_Left dtFit_Rect dtFitB dtFitBH_Top dtFitBV_Left",
    "ttConstSpacing ttNoDistortion ttFastConstSpacing",
    "spHorizontal spVertical spRDiagonal spLDiagonal spCross spDiaCross",
    "ifmTIFF ifmJPEG ifmPNG ifmBMP=4 ifmJPC",
    "kl40bit kl128bit kl128bitEx klAES128 klAES256",
    "csButtCap csRoundCap csSquareCap",
    "jsMiterJoin jsRoundJoin jsBevelJoin",
    "orDownLeft orTopLeft",
    "pbArtBox pbBleedBox pbCropBox pbTrimBox pbMediaBox",
    "pcBottomUp pcTopDown",
    "pfDIN_A3 pfDIN_A4 pfDIN_A5 pfDIN_B4 pfDIN_B5 pfDIN_B6 pfDIN_C3 pfDIN_C4 pfDIN_C5 pfDIN_C6 pfDIN_C65 "
    "pfDIN_DL pfDIN_E4 pfDIN_E5 pfDIN_E6 pfDIN_E65 pfDIN_M5 pfDIN_M65 pfUS_Legal pfUS_Letter",
    "fmFillNoClose fmStrokeNoClose fmFillStrokeNoClose fmFill fmStroke fmFillStroke fmFillEvOdd "
    "fmFillStrokeEvOdd fmFillEvOddNoClose fmFillStrokeEvOddNoClose fmNoFill fmClose",
    "ptColored ptUnColored ptShadingPattern",
    "bmLeftToRight bmRightToLeft bmNone",
    "csDeviceRGB csDeviceCMYK csDeviceGray",
    "gfCompatible gfRestorePageCoords gfRealTopDownCoords gfNativeBlackWhite=4 gfUseImageColorSpace=8 "
    "gfIgnoreICCProfiles=0x10",
    "mfDefault mfDebug mfShowBounds mfNoTextScaling=4 mfClipView=8 mfUseRclBounds=0x10 "
    "mfNoClippingRgn=0x40 mfNoFontEmbedding=0x80 mfNoImages=0x100 mfNoStdPatterns=0x200 "
    "mfNoBmpPatterns=0x400 mfNoText=0x800 mfUseUnicode=0x1000 mfUseTextScaling=0x4000 mfNoUnicode=0x8000 "
    "mfFullScale=0x10000 mfUseRclFrame=0x20000 mfDefBkModeTransp=0x40000 mfApplyBidiAlgo=0x80000 "
    "mfGDIFontSelection=0x100000 mfUseSpacingArray=0x20 mfIntersectClipRect=0x2000",
    "rsDenyNothing rsDenyAll=0xF3C rsPrint=4 rsModify=8 rsCopyObj=0x10 rsAddObj=0x20 "
    "rsFillInFormFields=0x100 rsExtractObj=0x200 rsAssemble=0x400 rsPrintHighRes=0x800 "
    "rsExlMetadata=0x1000 rsEmbFilesOnly=0x2000",
    "coDefault=0xFFF coEmbedSubsets=1 coDeleteTransferFuncs coDeleteMultiMediaContents=4 "
    "coDeleteActionsAndScripts=8 coDeleteInvRenderingIntent=0x10 coFlattenFormFields=0x20 "
    "coReplaceV4ICCProfiles=0x40 coDeleteEmbeddedFiles=0x80 coDeleteOPIComments=0x100 "
    "coDeleteSignatures=0x200 coReplCCITTFaxWithFlate=0x10000 coNoFontEmbedding=0x10000000",
    "icNone icUseCCITT4",
    "ffReadOnly=1 ffRequired ffNoExport=4 ffInvisible=8 ffHidden=0x10 ffPrint=0x20 ffNoZoom=0x40 "
    "ffNoRotate=0x80 ffNoView=0x100",
    "mfClipRclBounds=0x1000000",
    "ffMultiline=0x1000 ffPassword=0x2000 ffNoToggleToOff=0x4000 ffRadioIsUnion=0x2000000 "
    "ffCommitOnSelCh=0x4000000 ffEdit=0x40000 ffSorted=0x80000 ffFileSelect=0x100000 "
    "ffMultiSelect=0x200000 ffDoNotSpellCheck=0x400000 ffDoNotScroll=0x800000 ffComb=0x1000000",
    "ifImportAll=0xFFFFFFE ifContentOnly=0 ifNoContent",
    "mfDisableRasterEMF=0x2000000",
    "ifImportAsPage=0x80000000 ifCatalogAction=2 ifPageActions=4 ifBookmarks=8 ifArticles=0x10 "
    "ifPageLabels=0x20 ifThumbs=0x40 ifTranspGroups=0x80 ifSeparationInfo=0x100 ifBoxColorInfo=0x200 "
    "ifStructureTree=0x400 ifTransition=0x800 ifSearchIndex=0x1000 ifJavaScript=0x2000 ifJSActions=0x4000 "
    "ifDocInfo=0x8000 ifEmbeddedFiles=0x200000 ifFileCollections=0x400000",
    "cbUnknown cbChecked cbUnChecked",
    "ifAllAnnots=0x9F0000 ifFreeText=0x10000 ifTextAnnot=0x20000 ifLink=0x40000 ifStamp=0x80000",
    "if3DAnnot=0x100000",
    "ifOtherAnnots=0x800000 ifFormFields=0x1000000 ifPrepareForPDFA=0x10000000 ifEnumFonts=0x20000000 "
    "ifAllPageObjects=0x40000000",
    "rifByteAligned=0x1000 rifRGBData=0x2000 rifCMYKData=0x4000",
    "pfNone pfDecomprAllImages=2 pfNoJPXDecode=4 pfDitherImagesToBW=8 pfConvImagesToGray=0x10 "
    "pfConvImagesToRGB=0x20 pfConvImagesToCMYK=0x40 pfImageInfoOnly=0x80",
    "sfNone sfExlude sfInclNoValFields sfHTML=4 sfGetMethod=8 sfSubmCoords=0x10 sfXML=0x24 "
    "sfInclAppSaves=0x40 sfInclAnnots=0x80 sfPDF=0x100 sfCanonicalFormat=0x200 sfExlNonUserAnnots=0x400 "
    "sfExlFKey=0x800 sfEmbedForm=0x2000",
    "vpUseNone vpHideToolBar vpHideMenuBar vpHideWindowUI=4 vpFitWindow=8 vpCenterWindow=0x10 "
    "vpDisplayDocTitle=0x20 vpNonFullScrPageMode=0x40 vpDirection=0x80 vpViewArea=0x100 vpViewClip=0x200 "
    "vpPrintArea=0x400 vpPrintClip=0x800",
    "avNone avNonFullScrUseNone avNonFullScrUseOutlines avNonFullScrUseThumbs=4 avNonFullScrUseOC=0x400 "
    "avDirectionL2R=8 avDirectionR2L=0x10 avViewPrintArtBox=0x20 avViewPrintBleedBox=0x40 "
    "avViewPrintCropBox=0x80 avViewPrintMediaBox=0x100 avViewPrintTrimBox=0x200",
    "htDetached htSHA1",
    "AV_NON_FULL_SRC_MASK=5 AV_DIRECTION_MASK=0x18 AV_VIEW_PRINT_MASK=0x3E0",
    "mfRclFrameEx=0x200000 mfNoTextClipping=0x400000 mfSrcCopy_Only=0x800000",
    "cbfNone cbfIgnoreWhiteAreas cbfParse1BitImages cbfParseGrayImages=4 cbfParseColorImages=8 "
    "cbfParseAllImages=0xE",
    "if2MergeLayers=1 if2Normalize",
    "btArt btArtifact btAnnot btBibEntry btBlockQuote btCaption btCode btDiv btDocument btFigure btForm "
    "btFormula btH btH1 btH2 btH3 btH4 btH5 btH6 btIndex btLink btList btListElem btListText btNote btP "
    "btPart btQuote btReference btSection btSpan btTable btTableDataCell btTableHeader btTableRow btTOC "
    "btTOCEntry",
    "affNone affUseViewState affMarkupAnnots",
    "ccfBW_To_Gray ccfRGB_To_Gray",
    "dpmNone dpmSimplex dpmFlipShortEdge dpmFlipLongEdge",
    "psAppDefault psNone",
    "ooAnnotation ooField ooImage ooTemplate",
    "oiDesign=2 oiView=4 oiAll=8 oiEmpty=0x10",
    "ovAllOff ovAllOn ovAnyOff ovAnyOn ovNotSet",
};

std::string declaration(std::string_view name, uint32_t value) {
  char number[16];
  std::snprintf(number, sizeof(number), value > 9 ? "&h%08X" : "%u", value);
  return std::string("k").append(name).append(" = ").append(number);
}

}  // namespace

std::vector<ConstantDefinition> ClassConstants() {
  static std::deque<std::string> declarations;
  std::vector<ConstantDefinition> constants;
  for (const char* text : kTexts) constants.push_back({.declaration = text});
  for (std::string_view family : kFamilies) {
    uint32_t next = 0;
    while (!family.empty()) {
      const std::string_view word = family.substr(0, family.find(' '));
      family.remove_prefix(std::min(word.size() + 1, family.size()));
      const size_t equals = word.find('=');
      if (equals != word.npos) next = std::strtoul(word.data() + equals + 1, nullptr, 0);
      declarations.push_back(declaration(word.substr(0, equals), next++));
      constants.push_back({.declaration = declarations.back().c_str()});
    }
  }
  return constants;
}

}  // namespace plugin
