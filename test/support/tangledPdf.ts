// A small file with all that ties pages to each other and to their document.
import { pdfOfObjects, stream } from './pdfFile';

const text = (words: string) => `BT /F1 14 Tf 30 150 Td (${words}) Tj ET`;
const form = (words: string) =>
  stream(`BT /F1 9 Tf 30 100 Td (${words}) Tj ET`, '/Subtype/Form/BBox[0 0 200 200]/Resources 5 0 R');
const link = (target: string) => `<</Subtype/Link/Rect[0 0 20 20]${target}>>`;
const widget = (entries: string) => `<</Subtype/Widget/F 4/Rect[30 30 130 50]${entries}>>`;

/**
 * Pages 1 and 2 (objects 10, 11) inherit a size of 200 × 200; pages 3 and 4 (12, 13) one of 300 × 400, a crop box and a turn.
 * All share one dictionary of resources. What only page N shows or says contains "ofN".
 */
// prettier-ignore
export function tangledPdf(): Uint8Array<ArrayBuffer> {
  return pdfOfObjects([
    /*  1 */ `<</Type/Catalog/Pages 2 0 R/Outlines 28 0 R/StructTreeRoot 33 0 R/OpenAction[12 0 R/Fit]
               /Names<</Dests<</Names[(third)[12 0 R/XYZ 0 300 null]]>>>>/PageLabels<</Nums[0<</S/r>>2<</S/D/P(A-)>>]>>
               /OCProperties<</OCGs[7 0 R 8 0 R]/D<</BaseState/OFF/ON[8 0 R]>>>>
               /AcroForm<</Fields[23 0 R 24 0 R 27 0 R]/CO[24 0 R]/DA(/F1 9 Tf 0 g)/DR<</Font<</F1 6 0 R>>>>>>>>`,
    /*  2 */ '<</Type/Pages/Kids[3 0 R 4 0 R]/Count 4/Resources 5 0 R>>',
    /*  3 */ '<</Type/Pages/Parent 2 0 R/Kids[10 0 R 11 0 R]/Count 2/MediaBox[0 0 200 200]>>',
    /*  4 */ '<</Type/Pages/Parent 2 0 R/Kids[12 0 R 13 0 R]/Count 2/MediaBox[0 0 300 400]/CropBox[10 10 290 190]/Rotate 90>>',
    /*  5 */ '<</Font<</F1 6 0 R>>/XObject<</A 18 0 R/C 19 0 R>>/Pattern<</P 9 0 R>>/Properties<</Hidden 7 0 R/Shown 8 0 R>>>>',
    /*  6 */ '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    /*  7 */ '<</Type/OCG/Name(Hidden)>>',
    /*  8 */ '<</Type/OCG/Name(Shown)>>',
    /*  9 */ stream('% Pattern of3\n1 0 0 rg 0 0 4 4 re f', '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 8 8]/XStep 8/YStep 8/Resources<<>>'),
    /* 10 */ `<</Type/Page/Parent 3 0 R/Contents 14 0 R/Annots[${link('/Dest(third)')}${link('/A<</S/GoTo/D[1/Fit]>>')}20 0 R 23 0 R]>>`,
    /* 11 */ '<</Type/Page/Parent 3 0 R/Contents 15 0 R/Annots[25 0 R]>>',
    /* 12 */ '<</Type/Page/Parent 4 0 R/Contents 16 0 R/Annots[22 0 R 21 0 R 27 0 R]>>',
    /* 13 */ '<</Type/Page/Parent 4 0 R/Contents 17 0 R/Annots[26 0 R]>>',
    /* 14 */ stream(`${text('Text of1')} /A Do`),
    /* 15 */ stream(`${text('Text of2')} /OC /Hidden BDC 0 0 99 99 re f EMC /OC /Shown BDC 150 0 20 20 re f EMC`),
    /* 16 */ stream(`${text('Text of3')} /C Do /Pattern cs /P scn 150 50 60 60 re f`),
    /* 17 */ stream(text('Text of4')),
    /* 18 */ form('Form of1'),
    /* 19 */ form('Form of3'),
    /* 20 */ '<</Subtype/Screen/Rect[0 0 0 0]/A<</S/GoTo/D[12 0 R/Fit]>>>>',
    /* 21 */ '<</Subtype/Text/Rect[50 60 70 80]/Contents(Note of3)/Popup 22 0 R/P 12 0 R>>',
    /* 22 */ '<</Subtype/Popup/Rect[70 60 170 90]/Parent 21 0 R>>',
    /* 23 */ '<</Subtype/Widget/Rect[0 0 0 0]/FT/Sig/T(Signed)/V<</Type/Sig/Reference[<</Data 1 0 R>>]>>>>',
    /* 24 */ '<</FT/Tx/T(Name)/V(Ada)/Kids[25 0 R 26 0 R]>>',
    /* 25 */ widget('/Parent 24 0 R/P 11 0 R'),
    /* 26 */ widget('/Parent 24 0 R/P 13 0 R'),
    /* 27 */ widget('/FT/Tx/T(Secret)/V(Value of3)/P 12 0 R'),
    /* 28 */ '<</First 29 0 R/Last 30 0 R/Count 4>>',
    /* 29 */ '<</Title(One)/Parent 28 0 R/Next 30 0 R/Dest[10 0 R/Fit]>>',
    /* 30 */ '<</Title(Part: 2/2)/Parent 28 0 R/Prev 29 0 R/First 31 0 R/Last 32 0 R/Count 2/Dest(third)>>',
    /* 31 */ '<</Title(Three)/Parent 30 0 R/Next 32 0 R/A<</S/GoTo/D[12 0 R/Fit]>>>>',
    /* 32 */ '<</Title(Four)/Parent 30 0 R/Prev 31 0 R/Dest[13 0 R/Fit]>>',
    /* 33 */ `<</Type/StructTreeRoot/K[<</S/Figure/Pg 10 0 R/Alt(Tag of1)/K 0>>
               <</S/Figure/Pg 12 0 R/Alt(Tag of3)/K[<</Type/OBJR/Obj 21 0 R>><</Type/OBJR/Obj 27 0 R>><</Type/MCR/MCID 0/Stm 19 0 R>>]>>]>>`,
  ]);
}
