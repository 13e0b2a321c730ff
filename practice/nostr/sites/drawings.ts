const STROKE = 'fill="none" stroke="#2d2118" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"';
/** Small drawings on a field of 100 by 100. */
export const DRAWINGS = {
  kettle: `<path d="M22 78q-4-34 14-46h28q18 12 14 46z" fill="#e8930c" ${STROKE.replace('fill="none" ', "")}/><path d="M24 54 8 44m28-12q14-24 28 0M50 32v-7" ${STROKE}/>`,
  vane: `<path d="M50 92V30M14 40h66M80 40 66 30m14 10-14 10M50 30q-4-16 12-20 0 16-12 20" ${STROKE}/><path d="M14 32v16l16-8z" fill="#0f8f77"/>`,
  boat: `<path d="M12 62h76L74 84H26z" fill="#1f6fb2"/><path d="M12 62h76L74 84H26zM50 62V14l28 38H50" ${STROKE}/>`,
  ladder: `<path d="M32 8v84M68 8v84M32 24h36M32 42h36M32 60h36M32 78h36" ${STROKE}/>`,
  soup: `<path d="M10 48h80q-4 36-40 36T10 48z" fill="#c8553d"/><path d="M10 48h80q-4 36-40 36T10 48zM34 34q-6-10 0-18m16 18q-6-10 0-18m16 18q-6-10 0-18" ${STROKE}/>`,
  lamp: `<path d="M32 34h36l8 44H24z" fill="#ffd166"/><path d="M32 34h36l8 44H24zM38 34q12-34 24 0M20 78h60v10H20z" ${STROKE}/>`,
};
export type Drawing = keyof typeof DRAWINGS;
export const isDrawing = (name: string): name is Drawing => name in DRAWINGS;
