import type { ComponentProps, ReactNode } from 'react';
import { showTop } from '../base/focus';

interface Props extends ComponentProps<'table'> {
    caption?: string;
    columns: string[];
    sheetHeading?: string; // which list it is, for the sheets after the first
    rowCount: number;
    below?: ReactNode; // a line that ends the list
}

// A list with its headings; the children are its body, or several. It takes every property of a `table`.
export function ListTable(props: Props) {
    const { caption, columns, sheetHeading, rowCount, below, className = '', children, ...table } = props;
    const list = (
        <div
            className="draw-list-table-container"
            data-long={rowCount > 40}
            data-sheet-heading={sheetHeading}
            tabIndex={0}
            onFocus={showTop}
        >
            <table {...table} className={`draw-list-table ${className}`}>
                {caption && <caption>{caption}</caption>}
                <thead>
                    {sheetHeading && (
                        <tr className="draw-list-sheet-heading">
                            <td colSpan={columns.length}>{sheetHeading}</td>
                        </tr>
                    )}
                    <tr>
                        {columns.map((heading) => (
                            <th key={heading} scope="col">
                                {heading}
                            </th>
                        ))}
                    </tr>
                </thead>
                {children}
            </table>
        </div>
    );
    if (!below) return list;
    return (
        <div className="table-with-text">
            {list}
            {below}
        </div>
    );
}
